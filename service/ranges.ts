import type { Answer } from './http'

/** A file, or the part of it that a player asks for when it seeks. */
export function partOf(file: Buffer, type: string, range = ''): Answer {
  const headers = { 'Content-Type': type, 'Accept-Ranges': 'bytes' }
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range) ?? []
  if (!from && !to) return { headers, body: file }
  const start = from ? Number(from) : Math.max(0, file.length - Number(to))
  const end = from && to ? Math.min(Number(to) + 1, file.length) : file.length
  if (start >= end) {
    return { status: 416, headers: { 'Content-Range': `bytes */${file.length}` } }
  }
  return {
    status: 206,
    headers: { ...headers, 'Content-Range': `bytes ${start}-${end - 1}/${file.length}` },
    body: file.subarray(start, end),
  }
}
