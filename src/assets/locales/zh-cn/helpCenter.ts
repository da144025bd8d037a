import type { LocaleModule } from '../types'

export default {
  message: {
    helpCenter: {
      feedback: {
        typePlaceholder: '请选择反馈类型',
        contentPlaceholder: '请输入您的问题或意见',
        clckDragUpload: '点击 或拖拽上传',
        uploadRule: '只支持jpg或png格式，不超过2MB，最多可上传9张',
        contactInfoPlaceholder: '请输入手机号/微信/邮箱等联系方式',
        submiting: '提交中',
        featureQuestion: '功能问题',
        EffectQuestion: '效果问题',
        productSuggestion: '产品建议',
        otherQuestion: '其他问题',
        imgFormatWarn: '仅支持jpg和png格式',
        imgSizeWarn: '单张图片不得超过 {size} MB',
        imgCountWarn: '仅支持上传 {count} 张图片',
        textLengthWarn: '已达最大字数限制',
        feedbackSuccess: '提交成功，感谢您的反馈',
        title: '用户反馈',
        type: '反馈类型：',
        content: '反馈内容：',
        uploadImg: '上传图片：',
        concatInfo: '联系方式：',
        submit: '提交',
      },
    },
  },
} satisfies LocaleModule
