import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { offered } from './not-offered'

const types: Record<string, string> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.html': 'text/html',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mjs': 'text/javascript',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
}

async function fetchFile(url: URL) {
  const path = fileURLToPath(url)
  const type = types[extname(path).toLowerCase()] ?? 'application/octet-stream'
  return new Response(await readFile(path), { headers: { 'content-type': type } })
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
