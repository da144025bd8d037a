import type { LocaleModule } from '../types'

export default {
  message: {
    screenshot: {
      errorNoContent: '未提取到内容',
      showingOriginal: '原文',
      showingTranslated: '译文',
      copyTranslated: '复制译文',
      copyOriginal: '复制原文',
      copyBoth: '复制原译文',
      shortcutLabel: '截图翻译',
      langAuto: '自动检测',
      swapLanguages: '互换语言',
      pin: '钉在屏幕上',
      size: '大小',
      imageLoadFailed: '图片加载失败',
      pinMenu: {
        copyImage: '复制图片',
        saveImage: '保存图片',
        showContent: '显示内容',
        showOriginal: '显示原文',
        showTranslated: '显示译文',
        copyText: '复制文本',
        copyTranslatedText: '复制译文',
        copyOriginalText: '复制原文',
        copyBothText: '复制原译文',
        close: '关闭',
      },
    },
  },
} satisfies LocaleModule
