import { GlobalWorkerOptions, getDocument, type PDFDocumentProxy } from 'pdfjs-dist'
import PdfWorker from 'pdfjs-dist/build/pdf.worker.min.mjs?worker'

export type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'

const dataUrl = (folder: string) => new URL(`pdf/${folder}/`, document.baseURI).href

/** Opens a PDF; the worker reads documents beside the page's own work, and is shared by all of them. */
export function openPdf(url: string) {
  GlobalWorkerOptions.workerPort ??= new PdfWorker()
  return getDocument({
    url,
    cMapUrl: dataUrl('cmaps'),
    cMapPacked: true,
    standardFontDataUrl: dataUrl('standard_fonts'),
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
