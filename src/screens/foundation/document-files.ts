import { handleDocFileDownload } from './files'
import type { MenuItem } from './widgets/PopoverMenu.vue'

/** Where a translated document can be had, in each of its forms. */
export interface DocumentFiles {
  wordUrl?: string
  excelUrl?: string
  pptUrl?: string
  pdfUrl?: string
}

/** Of a PDF the user chooses between two forms; other documents come in their own. */
export type FormChoice = 'pdf' | 'word'

interface Form {
  address: keyof DocumentFiles
  /** What events call it. */
  format: string
}

const word: Form = { address: 'wordUrl', format: 'docx' }
const excel: Form = { address: 'excelUrl', format: 'xlsx' }
const powerPoint: Form = { address: 'pptUrl', format: 'pptx' }
const forms: Partial<Record<string, Form>> = {
  word,
  doc: word,
  docx: word,
  xls: excel,
  xlsx: excel,
  ppt: powerPoint,
  pptx: powerPoint,
  pdf: { address: 'pdfUrl', format: 'pdf' },
}

export const formatOf = (form: string) => forms[form]?.format ?? 'docx'

/** Downloads a translated document in the form of its type, or in the chosen one. */
export function downloadForm(files: DocumentFiles, form: string) {
  const address = forms[form]?.address
  return handleDocFileDownload((address && files[address]) ?? '')
}

export const formChoices = (choose: (choice: FormChoice) => unknown): MenuItem[] => [
  { text: 'PDF', icon: 'doc', act: () => choose('pdf') },
  { text: 'Word', icon: 'doc-2', act: () => choose('word') },
]
