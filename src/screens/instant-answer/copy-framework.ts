import { safeCopy } from '../foundation/clipboard'
import { useI18nMessageGlobal } from '../foundation/locales'
import { reportTazu } from './report'

/** Copies the user's own text as it is, and that of the AI with a note that says so. */
export async function copyFramework(text: string, isGenerated: boolean) {
  const note = useI18nMessageGlobal().globalLocaleMsg('tazu.aiGeneratedHint')
  await safeCopy(isGenerated ? `${text}\n\n${note}` : text)
  reportTazu(isGenerated ? 'click_copy_ready' : 'click_copy_begin')
}
