import { glossSentences } from '../dictionary/gloss'
import { changeTexts, isOffice, makeDocx, textsOfOffice } from './office'
import { makePdf, textOfPdf } from './pdf'
import type { StoredDocument } from './uploads'

/** A file in one of the forms in which the details of a record offer it. */
export interface Translated {
  address: 'wordUrl' | 'excelUrl' | 'pptUrl' | 'pdfUrl'
  extension: string
  content: Buffer
}

/** Where the details of a record name its file of that type. */
export function addressOf(fileType: string) {
  if (fileType.startsWith('doc')) return 'wordUrl'
  return fileType.startsWith('xls') ? 'excelUrl' : 'pptUrl'
}

/** Glosses a document's words. The old office formats, which no one here can read, come back as they are. */
export async function translateDocument(
  { fileType }: StoredDocument,
  content: Buffer,
  source: string,
  target: string,
): Promise<Translated[]> {
  const gloss = async (text: string) => (await glossSentences(text, source, target)).join('')
  if (fileType === 'pdf') {
    const pages = await Promise.all((await textOfPdf(content)).map(gloss))
    const paragraphs = pages.flatMap(page => page.split('\n'))
    return [
      { address: 'pdfUrl', extension: 'pdf', content: await makePdf(pages) },
      { address: 'wordUrl', extension: 'docx', content: makeDocx(paragraphs) },
    ]
  }
  const translated = isOffice(fileType) ? await changeTexts(content, fileType, gloss) : content
  return [{ address: addressOf(fileType), extension: fileType, content: translated }]
}

/** A document as a PDF, to look at beside its translation. */
export async function previewOf(content: Buffer, fileType: string) {
  if (fileType === 'pdf') return content
  const texts = isOffice(fileType) ? textsOfOffice(content, fileType) : ['(no preview)']
  return makePdf([texts.join('\n')])
}
