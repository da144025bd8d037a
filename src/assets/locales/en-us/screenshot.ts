import type { LocaleModule } from '../types'

export default {
  message: {
    screenshot: {
      errorNoContent: 'No content detected',
      showingOriginal: 'Original',
      showingTranslated: 'Translated',
      copyTranslated: 'Copy translation',
      copyOriginal: 'Copy original',
      copyBoth: 'Copy original and translation',
      shortcutLabel: 'Screenshot translation',
      langAuto: 'Auto detect',
      swapLanguages: 'Swap languages',
      pin: 'Pin to the screen',
      size: 'Size',
      imageLoadFailed: 'Failed to load image',
      pinMenu: {
        copyImage: 'Copy Image',
        saveImage: 'Save Image',
        showContent: 'Show',
        showOriginal: 'Show Original',
        showTranslated: 'Show Translation',
        copyText: 'Copy Text',
        copyTranslatedText: 'Copy Translation',
        copyOriginalText: 'Copy Original',
        copyBothText: 'Copy Both',
        close: 'Close',
      },
    },
  },
} satisfies LocaleModule
