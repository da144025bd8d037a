/** Pictures on their way from a page to the clipboard and to files. */
import { writeFile } from 'node:fs/promises'
import { type BrowserWindow, ClipboardItem, clipboard, dialog, nativeImage } from 'electron'
import type { PinSaveResult } from '../bridge/contract'

export function bytesOf(dataUrl: string) {
  const data = /^data:[^;]+;base64,(.+)$/.exec(dataUrl)?.[1]
  return data ? Buffer.from(data, 'base64') : undefined
}

function toPng(dataUrl: string) {
  // By its content: the type of a translated picture says nothing.
  const image = nativeImage.createFromBuffer(bytesOf(dataUrl) ?? Buffer.alloc(0))
  if (image.isEmpty()) throw new Error('The picture can not be read')
  return image.toPNG()
}

export async function copyImage(dataUrl: string) {
  const png = new Blob([Uint8Array.from(toPng(dataUrl))], { type: 'image/png' })
  await clipboard.write([new ClipboardItem({ 'image/png': png })])
}

/** Asks for the place. Rejects when the file can't be written. */
export async function saveImage(
  window: BrowserWindow,
  dataUrl: string,
  defaultName = `screenshot-${Date.now()}.png`,
): Promise<PinSaveResult> {
  const { canceled, filePath: path } = await dialog.showSaveDialog(window, {
    title: '保存图片',
    defaultPath: defaultName,
    filters: [{ name: 'PNG', extensions: ['png'] }],
  })
  if (canceled || !path) return { ok: false }
  await writeFile(path, toPng(dataUrl))
  return { ok: true, path }
}
