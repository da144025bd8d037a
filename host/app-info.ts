import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import electronPackage from 'electron/package.json'

interface Manifest {
  name?: string
  productName?: string
  version?: string
}

/** The folder of the application's own package.json, seen from the program that was started. */
function findAppPath() {
  let folder = dirname(process.argv[1] ?? process.cwd())
  while (folder !== dirname(folder)) {
    const manifest = readManifest(folder)
    if (manifest) return { folder, manifest }
    folder = dirname(folder)
  }
  return { folder: process.cwd(), manifest: {} }
}

function readManifest(folder: string): Manifest | undefined {
  try {
    return JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'))
  } catch {
    return undefined
  }
}

const { folder, manifest } = findAppPath()

export const appInfo = {
  path: folder,
  name: manifest.productName ?? manifest.name ?? 'Electron',
  version: manifest.version ?? '0.0.0',
  electron: electronPackage.version,
  /** Known once the browser has answered. */
  chromium: '',
}
