/** Files that are there whole or not at all, also when the disk is full or everything ends at once. */
import fs from 'node:fs'
import { open, rm } from 'node:fs/promises'
import { wait } from './waiting'

/** On Windows a virus scanner may hold a file that has just been written. */
const PAUSES = [20, 50, 100, 200, 400]

/** Where a file grows until it is whole. */
export const growing = (path: string) => `${path}.tmp`

/** Takes away what has grown of a file that has failed. */
export const dropGrowing = (path: string) => rm(growing(path), { force: true }).catch(() => {})

/** Replaces a file. Rejects when that fails; the file is then as it was. */
export async function writeWhole(path: string, content: string | Uint8Array) {
  try {
    const file = await open(growing(path), 'w')
    try {
      await file.writeFile(content)
      await file.sync()
    } finally {
      await file.close()
    }
    await finishGrowing(path)
  } catch (error) {
    await dropGrowing(path)
    throw error
  }
}

/** Gives the file its name, at once, so that the end of the process comes before or after it. */
export async function finishGrowing(path: string) {
  for (const pause of PAUSES) {
    if (tryRename(growing(path), path)) return
    await wait(pause)
  }
  fs.renameSync(growing(path), path)
}

/** Whether it went well; another program may hold the file at the moment. */
function tryRename(from: string, to: string) {
  try {
    fs.renameSync(from, to)
    return true
  } catch (error) {
    if (['EACCES', 'EBUSY', 'EPERM'].includes((error as NodeJS.ErrnoException).code!)) return false
    throw error
  }
}
