import { reactive, watchEffect } from 'vue'
import type { PdfQueue } from './pdf-queue'

interface PageRange {
  start: number
  end: number
}

/** The pages of each uploaded file that are wanted; all of them at first. */
export function usePageRanges(queue: PdfQueue) {
  /** By the file's `uid`. */
  const pageRanges = reactive<Partial<Record<number, PageRange>>>({})

  watchEffect(() => {
    for (const [uid, { page }] of Object.entries(queue.fileStatus)) {
      if (page) pageRanges[Number(uid)] ??= { start: 1, end: page }
    }
  })

  /** Takes what was typed as far as it is a page of the file. */
  function handlePageInput(uid: number, field: keyof PageRange, text: string) {
    const range = pageRanges[uid]
    const digits = text.replace(/[^0-9]/g, '')
    if (!range || !digits) return
    const last = queue.fileStatus[uid]?.page || 1
    range[field] = Math.min(Math.max(Number(digits), 1), last)
  }

  /** The other end follows one that has passed it. */
  function handlePageBlur(uid: number, field: keyof PageRange) {
    const range = pageRanges[uid]
    if (range && range.start > range.end) {
      range[field === 'start' ? 'end' : 'start'] = range[field]
    }
  }

  return { pageRanges, handlePageInput, handlePageBlur }
}

export type PageRanges = ReturnType<typeof usePageRanges>
