import { messageOf } from '@/common/error-message'
import { holdOwner } from './belongings'
import { desktopBridge, isDesktopApp } from './bridge'
import { useI18nMessageGlobal } from './locales'
import { TransferError } from './request'
import { toast } from './toast'

/** Starts a download of the address, or opens it in a new tab of a plain browser. */
export async function handleDocFileDownload(url: string, filename?: string) {
  // A link without an address leads to the page itself.
  if (!url) {
    toast.warning(useI18nMessageGlobal().globalLocaleMsg('common.emptyContent'))
    return
  }
  followLink({
    href: url,
    ...(!isDesktopApp && { target: '_blank' }),
    ...(filename && { download: filename }),
  })
}

function followLink(properties: Partial<HTMLAnchorElement>) {
  const link = Object.assign(document.createElement('a'), properties)
  document.body.append(link)
  link.click()
  link.remove()
}

/**
 * Fetches the file first, so that it is saved under this name whatever its server says. Fails when it
 * can't be fetched. Answers false where the user has gone meanwhile: the file is not for the next one.
 */
export async function downloadRemoteFileByBlob(url: string, filename: string) {
  const isSameOwner = holdOwner()
  try {
    const content = await fetchBytes(url)
    if (!isSameOwner()) return false
    saveFile(new Blob([content]), filename)
    return true
  } catch (error) {
    if (isSameOwner()) throw error
    return false
  }
}

/** Starts a download of what the page has made itself. */
export function saveFile(content: Blob, filename: string) {
  const address = URL.createObjectURL(content)
  void handleDocFileDownload(address, filename)
  setTimeout(() => URL.revokeObjectURL(address), 1000)
}

/**
 * A file that was changed, moved or deleted since the user chose it can't be sent any more: answers
 * false, and asks the user to choose it again.
 */
export async function isStillThere(file: File) {
  try {
    await file.slice(0, 1).arrayBuffer()
    return true
  } catch {
    const { globalLocaleMsg } = useI18nMessageGlobal()
    toast.error(`${file.name}: ${globalLocaleMsg('terminologyDatabase.emptyContentWarn')}`)
    return false
  }
}

async function fetchBytes(url: string) {
  try {
    if (desktopBridge) return new Uint8Array(await desktopBridge.app.fetchBinary(url))
    const response = await fetch(url)
    if (!response.ok) throw new Error(`fetch failed: ${response.status}`)
    return new Uint8Array(await response.arrayBuffer())
  } catch (error) {
    throw new TransferError('network', messageOf(error))
  }
}

/**
 * Saves a picture, unless nothing of it arrives for so long or its owner has gone; never fails towards
 * the caller.
 */
export async function handleImageDownload(
  url: string,
  filename?: string,
  { timeout = 15_000 }: { timeout?: number } = {},
) {
  const isSameOwner = holdOwner()
  const controller = new AbortController()
  const giveUp = () => controller.abort()
  let timer = setTimeout(giveUp, timeout)
  try {
    const response = await fetch(url, {
      headers: { 'Cache-Control': 'no-cache' },
      signal: controller.signal,
    })
    if (!response.ok) throw new Error(`下载失败，HTTP 状态码: ${response.status}`)
    const name = filename || nameFromHeader(response.headers) || nameFromAddress(url)
    const picture = await receive(response, () => {
      clearTimeout(timer)
      timer = setTimeout(giveUp, timeout)
    })
    if (isSameOwner()) saveFile(picture, withTimestamp(name))
  } catch (error) {
    if (!isSameOwner()) return
    if (controller.signal.aborted) {
      console.error('下载超时，请重试。')
      toast.error(useI18nMessageGlobal().globalLocaleMsg('upgrade.downloadFailedMsg'))
      return
    }
    console.error('兜底打开图片,原因：', error)
    const name = `image_${Date.now()}.jpg`
    const href = `${url}&response-content-disposition=attachment;%20filename=%22${name}%22`
    followLink({ href, download: name })
  } finally {
    clearTimeout(timer)
  }
}

async function receive({ body, headers }: Response, onPart: () => void) {
  const parts: Uint8Array<ArrayBuffer>[] = []
  const reader = body?.getReader()
  for (let part = await reader?.read(); part?.value; part = await reader?.read()) {
    parts.push(part.value)
    onPart()
  }
  return new Blob(parts, { type: headers.get('content-type') ?? '' })
}

/** Servers may name the file a second time behind a semicolon, for other alphabets. */
const nameFromHeader = (headers: Headers) =>
  headers
    .get('content-disposition')
    ?.match(/filename=("[^"]*"|[^;]*)/)?.[1]
    ?.replace(/["']/g, '')
    .trim()

const nameFromAddress = (url: string) =>
  url.split('/').at(-1)?.split('?', 1)[0] || `image_${Date.now()}.png`

/** Keeps a second download of the same picture from taking the first one's name. */
function withTimestamp(name: string) {
  const dot = name.lastIndexOf('.')
  if (dot < 0) return `${name}_${Date.now()}.jpg`
  return `${name.slice(0, dot)}_${Date.now()}${name.slice(dot)}`
}
