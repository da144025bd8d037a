import type { LocaleModule } from '../types'

export default {
  message: {
    simultaneousInterpretation: {
      previewSource: 'Hello, how are you today?',
      previewTarget: '你好，你今天怎么样？',
      language: '语言：',
      audioSource: '声源：',
      model: '模型：',
      modelName: 'Morvale同传大模型',
      start: '开始',
      audioSourcePlaceholder: '请选择声源',
      selectLangPlaceholder: '请选择语言',
      noMicDevice: '未检测到麦克风设备',
      audioSourceAtLeastOne: '至少需要选择一个声源',
      audioPermissionTip: '该声源需要系统权限，请在弹出窗口中授权',
      autoPauseTip: '5分钟未检测到声音，已自动暂停',
      recordSaved: '记录已保存至「多端记录」',
      enterpriseDisabled: '企业账号暂不支持沉浸式翻译',
      audioSourceOptions: {
        mixed: '混合收音',
        mic: '麦克风声音',
        system: '电脑声音',
      },
      subtitleSetting: {
        title: '悬浮字幕设置',
        restoreDefault: '恢复默认',
        bgColor: '背景颜色：',
        fontColor: '字体颜色：',
        fontFamily: '字体：',
        fontSize: '字号：',
        bgOpacity: '背景透明度：',
        fontStroke: '字体描边：',
        displayMode: '展示模式：',
        mode: {
          bilingual: '双语',
          target: '译文',
          source: '原文',
        },
        font: {
          system: '系统字体',
          misans: 'MiSans',
          alimama: '阿里妈妈东方大楷',
          sourcehan: '思源宋体',
        },
      },
      floating: {
        minimize: '最小化',
      },
    },
  },
} satisfies LocaleModule
