/*
 * Builds the save, copy and pin actions for the selected region and its texts. The three picture
 * actions run through one wrapper that logs a failure and shows a message for it. Saving and
 * copying use the side being shown, while a pin takes both pictures and texts with it. Copying a
 * text also stores its format for the next time.
 */
import type { TextChoice } from '@/shell/bridge/contract'
import { useDesktopBridge } from '../../foundation/bridge'
import { safeCopy } from '../../foundation/clipboard'
import { debouncedAction } from '../../foundation/debounced-action'
import { useI18nMessage } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import type { Capture } from './capture'
import type { Display } from './display'
import { useScreenshotTranslateStore } from './screenshot-translate-store'
import type { Selector } from './selector'
import type { Translation } from './translation'

/** What can be done with the selected region once its translation has ended, well or not. */
export function useResultActions(
  { bounds }: Display,
  { cropSelection }: Capture,
  { selection }: Selector,
  { result, showing }: Translation,
  closeOverlay: () => void,
) {
  const { pin } = useDesktopBridge()
  const { localeMsg } = useI18nMessage()
  const settings = useScreenshotTranslateStore()

  /** Clicked twice it runs once: nobody wants two pins or two dialogs. */
  const action = (run: () => Promise<void>, failure: string) =>
    debouncedAction(run, {
      delay: 0,
      // The failure argument is a message key, looked up only when the error is shown.
      onError(error) {
        console.error('[overlay]', error)
        toast.error(localeMsg(failure))
      },
    }).run

  // Falls back to a fresh crop of the region when the original is shown or the translation failed.
  // Without a selection it gives undefined, and the callers then do nothing.
  async function shownImage() {
    if (result.value && showing.value === 'translated') return result.value.translatedImage
    return selection.value && cropSelection(selection.value)
  }

  const saveImage = action(async () => {
    const dataUrl = await shownImage()
    if (dataUrl) await pin.saveImage({ dataUrl })
  }, 'textTranslate.saveFailed')

  const copyImage = action(async () => {
    const dataUrl = await shownImage()
    if (!dataUrl) return
    await pin.copyImage(dataUrl)
    // Reached only after the copy has succeeded, so a failure leaves the overlay open for another
    // try.
    closeOverlay()
  }, 'common.copyFailed')

  const pinImage = action(async () => {
    const area = selection.value
    if (!area) return
    const { x, y, width, height } = area
    // Result and side are read before the crop is awaited, so a change made meanwhile can't mix
    // two states in one pin.
    const translated = result.value
    const side = showing.value
    const originalImage = await cropSelection(area)
    // Without a translation the original stands in for the translated picture. The selection
    // counts from the display's corner, so the display's origin is added: a region at 100, 50 on a
    // display at 1920, 0 is pinned at 2020, 50.
    await pin.create({
      translatedImage: translated?.translatedImage ?? originalImage,
      originalImage,
      translatedText: translated?.translatedText,
      originalText: translated?.originalText,
      showing: side,
      bounds: { x: bounds.value.x + x, y: bounds.value.y + y, width, height },
      originalSize: { width, height },
    })
  }, 'common.systemErrorWarn')

  async function copyText(format: TextChoice) {
    if (!result.value) return
    const { originalText = '', translatedText = '' } = result.value
    // Texts the service left out count as empty, so "both" never contains the word undefined.
    const texts: Record<TextChoice, string> = {
      translated: translatedText,
      original: originalText,
      both: `${originalText}\n\n${translatedText}`,
    }
    await safeCopy(texts[format])
    settings.setCopyFormat(format)
  }

  return { saveImage, copyImage, pinImage, copyText }
}
