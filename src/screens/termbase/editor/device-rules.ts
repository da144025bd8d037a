import type { Column } from './terms'

const length = (text: string) => [...text].length

/** What keeps a text out of the termbase of a translator device, as the key of its message. */
export function validateSpecialTerm(text: string, column: Column) {
  if (text.trim() === '') return 'emptyWarning'
  if (column === 'srcText') {
    if (length(text) < 2 || length(text) > 10) return 'chineseTermLengthWarning'
    return /^\p{Script=Han}+$/u.test(text) ? undefined : 'chineseTermFormatWarning'
  }
  if (length(text) > 50) return 'englishTermLengthWarning'
  return /^[A-Za-z ,.?!'"-]+$/.test(text) ? undefined : 'englishTermFormatWarning'
}
