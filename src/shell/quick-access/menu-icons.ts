/** The pictures of the menu bar; the system recolours them for light and dark bars. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type NativeImage, nativeImage } from 'electron'
import { resourcesFolder } from '../application'

const ICON_SIZE = { width: 16, height: 16 }

export function loadTrayIcon() {
  const icon = nativeImage.createEmpty()
  addLogo(icon, 1, 'logo.png')
  addLogo(icon, 2, 'logo@2x.png')
  if (!icon.isEmpty()) {
    icon.setTemplateImage(true)
    return icon
  }
  const missing = join(resourcesFolder(), 'logo.png')
  const fallback = join(resourcesFolder(), 'icon.icns')
  console.error(`[tray] Tray icon is empty or not found: ${missing}, using ${fallback}`)
  const icns = nativeImage.createFromPath(fallback).resize(ICON_SIZE)
  if (icns.isEmpty()) {
    throw new Error(`[tray] Failed to load tray icon and fallback icon: ${fallback}`)
  }
  return icns
}

function addLogo(icon: NativeImage, scaleFactor: number, name: string) {
  const path = join(resourcesFolder(), name)
  try {
    icon.addRepresentation({ scaleFactor, buffer: readFileSync(path) })
  } catch (error) {
    console.error(`[tray] No icon for scale factor ${scaleFactor}: ${path}`, error)
  }
}

/** An entry's icon, light-coloured on a dark system; nothing when its file is missing. */
export function loadMenuIcon(name: string, isDark: boolean) {
  try {
    const icon = read(isDark ? `${name}-light` : name) ?? (isDark ? read(name) : undefined)
    icon?.setTemplateImage(true)
    return icon
  } catch (error) {
    console.warn(`[tray] Failed to load icon: ${name}`, error)
  }
}

function read(name: string) {
  const path = join(resourcesFolder(), 'icons', `${name}.png`)
  const icon = nativeImage.createFromPath(path)
  if (!icon.isEmpty()) return icon.resize(ICON_SIZE)
  console.warn(`[tray] Icon is empty or not found: ${path}`)
}
