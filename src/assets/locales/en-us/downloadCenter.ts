import type { LocaleModule } from '../types'

export default {
  message: {
    downloadCenter: {
      scanDownloadApp: 'Scan QR code to download the Lintora App',
    },
  },
} satisfies LocaleModule
