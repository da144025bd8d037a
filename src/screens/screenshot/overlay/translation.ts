/*
 * Runs the translation of the selected region and holds its result and the side being shown. A run
 * crops the region, sends the picture, waits until the user has let go of the region, and then
 * publishes its outcome if it is still the latest. Success and failure both end in the state done;
 * a failure leaves no result behind. The languages come from the shared store.
 */
import { until } from '@vueuse/core'
import { ref, shallowRef } from 'vue'
import type { Rectangle, ShownImage } from '@/shell/bridge/contract'
import { useLatestOnly } from '../../foundation/latest-only'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { reporter } from '../../foundation/reporter'
import { toast } from '../../foundation/toast'
import { type Capture, CaptureError } from './capture'
import { useScreenshotTranslateStore } from './screenshot-translate-store'
import type { Selector } from './selector'
import type { OverlayState } from './state-machine'
import { ImageTranslationError, type TranslatedImage, translateImage } from './translate-image'

/** A translated region together with the picture that it was made from. */
interface Result extends TranslatedImage {
  originalImage: string
}

const NO_CONTENT = '020018'

function showFailure(error: unknown) {
  console.error('[overlay] translation failed:', error)
  // A capture error is only logged here and brings up no message.
  if (error instanceof CaptureError) return
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const isEmpty = error instanceof ImageTranslationError && error.code === NO_CONTENT
  toast.error(globalLocaleMsg(isEmpty ? 'screenshot.errorNoContent' : 'common.networkErrorWarn'))
}

/** The translation of the selected region. Only the latest run changes what is shown. */
export function useTranslation(
  capture: Capture,
  { selection, isAdjusting }: Selector,
  transition: (next: OverlayState) => boolean,
) {
  const languages = useScreenshotTranslateStore()
  const runs = useLatestOnly()
  const result = shallowRef<Result>()
  const showing = ref<ShownImage>('translated')

  async function runTranslate() {
    // The transition is tried only with a selection, and a refusal ends the run before it gets a
    // turn.
    if (!selection.value || !transition('translating')) return
    const turn = runs.begin()
    let translated: Result | undefined
    let failure: unknown
    try {
      translated = await translate(selection.value, turn.signal)
    } catch (error) {
      // Kept for later, so that a failure also waits for the drag to end and is dropped with an
      // outdated run.
      failure = error
    }
    // A region on the move keeps its spinner; whether this still fits shows when it is let go.
    await until(isAdjusting).toBe(false)
    // Checked after the wait, because the run may have been overtaken during the translation or
    // the drag.
    if (!turn.isLatest) return
    // After a failure this is undefined, which also clears the result of an earlier run.
    result.value = translated
    showing.value = 'translated'
    transition('done')
    if (failure) showFailure(failure)
    else reporter('G001')('click_screenshot_sidebar')
  }

  async function translate(area: Rectangle, signal: AbortSignal): Promise<Result> {
    // Read before the first wait, so a language changed during the crop doesn't reach this run.
    const { sourceLang, targetLang } = languages
    const originalImage = await capture.cropSelection(area)
    // The crop takes no signal. An abort during it has to be caught here, since a listener added
    // to a signal that has already aborted would not be called, and the request would go out.
    signal.throwIfAborted()
    const translated = await translateImage(originalImage, { sourceLang, targetLang, signal })
    return { ...translated, originalImage }
  }

  const dropResult = () => {
    result.value = undefined
  }

  return { result, showing, runTranslate, dropResult, cancelTranslate: runs.cancel }
}

export type Translation = ReturnType<typeof useTranslation>
