/**
 * The native modules that a deployment brings along. Where the application isn't packaged, a
 * stand-in takes the place of a module that isn't there.
 */
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { app } from 'electron'

export const getNativeBaseDir = () =>
  join(app.isPackaged ? process.resourcesPath : app.getAppPath(), 'native')

/**
 * Loads a module by its path below the native folder: a file without its extension, or a folder. Again
 * gives the same instance.
 */
export function loadNativeModule<Module>(path: string): Module {
  const file = findModule(path)
  const workingDirectory = process.cwd()
  // The module looks for its own libraries there.
  process.chdir(dirname(file))
  try {
    return createRequire(file)(file)
  } finally {
    process.chdir(workingDirectory)
  }
}

function findModule(path: string) {
  const module = join(getNativeBaseDir(), path)
  const file = `${module}.node`
  const standIn = join(app.getAppPath(), 'dist/stand-ins', `${path}.cjs`)
  if (existsSync(file)) return file
  if (existsSync(module)) return createRequire(module).resolve(module)
  if (!app.isPackaged && existsSync(standIn)) return standIn
  throw new Error(`Native module not found: ${file}`)
}
