import { getDocument, type PDFDocumentProxy, PDFWorker, VerbosityLevel } from 'pdfjs-dist'
import PdfWorker from 'pdfjs-dist/build/pdf.worker.min.mjs?worker'

export type { PDFDocumentProxy } from 'pdfjs-dist'

const dataUrl = (folder: string) => new URL(`pdf/${folder}/`, document.baseURI).href

/** Reads documents beside the page's own work, and outlives each of them. */
let worker: PDFWorker | undefined

export function openPdf(url: string) {
  worker ??= PDFWorker.create({ port: new PdfWorker() })
  return getDocument({
    url,
    worker,
    verbosity: VerbosityLevel.ERRORS,
    cMapUrl: dataUrl('cmaps'),
    cMapPacked: true,
    standardFontDataUrl: dataUrl('standard_fonts'),
    iccUrl: dataUrl('iccs'),
    wasmUrl: dataUrl('wasm'),
    useSystemFonts: true,
  })
}

export interface PageSize {
  width: number
  height: number
}

export async function sizeOfPage(pdf: PDFDocumentProxy, number: number): Promise<PageSize> {
  const { width, height } = (await pdf.getPage(number)).getViewport({ scale: 1 })
  return { width, height }
}
