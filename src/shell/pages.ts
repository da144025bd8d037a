/** The application's pages: one origin for all windows, served from the built files. */
import { readFile } from 'node:fs/promises'
import { extname, join, normalize, sep } from 'node:path'
import { type BrowserWindow, protocol, type WebPreferences } from 'electron'
import { buildEnv } from '@/common/build-env'
import { launchArguments } from './bridge/launch-settings'
import { launch } from './launch'

const SCHEME = 'app'
const ORIGIN = `${SCHEME}://suite/`
const FOLDER = join(__dirname, '../screens')

const MEDIA_TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.gif': 'image/gif',
  '.html': 'text/html',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mjs': 'text/javascript',
  '.mp3': 'audio/mpeg',
  '.mp4': 'video/mp4',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.zip': 'application/zip',
}

/** What every window of the application shares. */
export const pagePreferences: WebPreferences = {
  preload: join(__dirname, 'preload.cjs'),
  contextIsolation: true,
  nodeIntegration: false,
  // Its dictionaries would be fetched from elsewhere.
  spellcheck: false,
  additionalArguments: launchArguments(launch),
}

export function isOwnPage(url = '') {
  return url.startsWith(ORIGIN)
}

/** Shows a page of `src/screens` in a window; rejects when it does not load. */
export function openPage(window: BrowserWindow, name: string, query?: Record<string, string>) {
  const url = new URL(`${name}.html`, ORIGIN)
  url.search = new URLSearchParams(query).toString()
  return window.loadURL(url.href)
}

/** The same for callers that can do nothing about a page that does not load. */
export async function loadPage(
  window: BrowserWindow,
  name: string,
  query?: Record<string, string>,
) {
  try {
    await openPage(window, name, query)
  } catch (error) {
    if (!window.isDestroyed()) console.error(`[pages] ${name} did not load:`, error)
  }
}

/** Has to happen before the application is ready. */
export function registerPageScheme() {
  protocol.registerSchemesAsPrivileged([
    {
      scheme: SCHEME,
      privileges: {
        standard: true,
        secure: true,
        supportFetchAPI: true,
        stream: true,
        codeCache: true,
      },
    },
  ])
}

export function servePages() {
  protocol.handle(SCHEME, answer)
}

/** The file behind an address, or nothing when it points outside the pages' folder. */
export function fileOfPage(address: string, folder = FOLDER) {
  const { host, pathname } = new URL(address)
  if (host !== 'suite') return
  let path: string
  try {
    path = normalize(join(folder, decodeURIComponent(pathname)))
  } catch {
    return
  }
  return path.startsWith(folder + sep) && !path.includes('\0') ? path : undefined
}

async function answer(request: Request) {
  const file = fileOfPage(request.url)
  if (!file) return new Response(null, { status: 400 })
  let content: Buffer<ArrayBuffer>
  try {
    content = await readFile(file)
  } catch {
    return new Response(null, { status: 404 })
  }
  const type = MEDIA_TYPES[extname(file)] ?? 'application/octet-stream'
  const headers = new Headers({
    'Content-Type': type.startsWith('text/') ? `${type}; charset=utf-8` : type,
    'Content-Security-Policy': CONTENT_POLICY,
    'X-Content-Type-Options': 'nosniff',
    'Accept-Ranges': 'bytes',
  })
  return part(content, request.headers.get('Range'), headers)
}

/** Players jump within a video by asking for a part of it. */
function part(content: Buffer<ArrayBuffer>, range: string | null, headers: Headers) {
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range ?? '') ?? []
  if (!first) return new Response(content, { headers })
  const start = Number(first)
  const end = Math.min(last ? Number(last) : Number.POSITIVE_INFINITY, content.length - 1)
  if (start > end) {
    headers.set('Content-Range', `bytes */${content.length}`)
    return new Response(null, { status: 416, headers })
  }
  headers.set('Content-Range', `bytes ${start}-${end}/${content.length}`)
  return new Response(content.subarray(start, end + 1), { status: 206, headers })
}

function collectorOrigin() {
  return URL.canParse(buildEnv.COLLECTOR_URL) ? new URL(buildEnv.COLLECTOR_URL).origin : ''
}

/** Scripts come from the application alone; pictures, sound and data also from the service's hosts. */
const CONTENT_POLICY = [
  "default-src 'self'",
  `script-src 'self' 'wasm-unsafe-eval' ${collectorOrigin()}`.trim(),
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "media-src 'self' data: blob: https:",
  "font-src 'self' data:",
  "connect-src 'self' data: blob: https: wss:",
  "worker-src 'self' blob:",
  "frame-src 'self' blob:",
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')
