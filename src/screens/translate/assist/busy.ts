import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import { useAIPolishStore } from './ai-polish-store'
import { useTermExplanationStore } from './term-explanation-store'

/** The AI writes one text at a time: tells the user so when the other one is being written. */
export function isOtherBusy(wanted: 'term' | 'polish') {
  const isBusy =
    wanted === 'polish' ? useTermExplanationStore().isGenerating : useAIPolishStore().isPolishing
  if (isBusy) {
    toast.warning(useI18nMessageGlobal().globalLocaleMsg('textTranslate.aiAssist.busyHint'))
  }
  return isBusy
}
