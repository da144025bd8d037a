import { MAX_SIZE } from '../limits'
import { type Message, tell } from '../replies'
import type { UploadMode } from './modes'

export const endings: Record<UploadMode, string[]> = {
  template: ['.xlsx', '.xls'],
  ai: ['.docx', '.doc', '.pptx', '.pdf'],
}

const MEGABYTE = 1024 * 1024

const refusal = (text: string): Message => ({
  type: 'error',
  text: `terminologyDatabase.${text}`,
  values: { size: MAX_SIZE },
})

/** The one file that is taken of those that the user gave; tells what is wrong with the others. */
export function handleFinalValidation(files: File[], mode: UploadMode) {
  if (files.length > 1) tell(refusal('uploadCountWarn'))
  const fitting = files.filter(({ name }) => endings[mode].some(ending => name.endsWith(ending)))
  if (fitting.length === 0) return void tell(refusal('uploadFormatWarn'))
  const accepted = fitting.find(({ size }) => size / MEGABYTE < MAX_SIZE)
  if (!accepted) tell(refusal('uploadSizeWarn'))
  return accepted
}
