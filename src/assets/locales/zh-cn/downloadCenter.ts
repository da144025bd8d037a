import type { LocaleModule } from '../types'

export default {
  message: {
    downloadCenter: {
      scanDownloadApp: '扫码下载Morvale翻译APP',
    },
  },
} satisfies LocaleModule
