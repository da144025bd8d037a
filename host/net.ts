import { readFile } from 'node:fs/promises'
import { fileURLToPath } from 'node:url'
import { mediaType } from './media-types'
import { offered } from './not-offered'

async function fetchFile(url: URL) {
  const path = fileURLToPath(url)
  return new Response(await readFile(path), { headers: { 'content-type': mediaType(path) } })
}

/** Electron's fetch also reads files. */
export const net = offered('net', {
  fetch(input: string | Request | URL, init?: RequestInit) {
    const url = new URL(input instanceof Request ? input.url : input)
    return url.protocol === 'file:' ? fetchFile(url) : fetch(input, init)
  },
  isOnline: () => true,
  online: true,
})
