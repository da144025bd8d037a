import { existsSync } from 'node:fs'
import { rename, rm, unlink } from 'node:fs/promises'

/** Deletes a file if it exists; a failure is only logged. */
export async function safeUnlink(path: string) {
  try {
    await rm(path, { force: true })
  } catch (error) {
    console.error(`Failed to delete file ${path}:`, (error as Error).message)
  }
}

/** Makes room for a download. A file that is still in use, such as a running installer, moves aside. */
export async function cleanupOldTempFile(path: string) {
  if (!existsSync(path)) return
  try {
    await unlink(path)
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException
    if (code === 'EPERM' || code === 'EBUSY') await moveAside(path)
  }
}

async function moveAside(path: string) {
  const moved = `${path}.${Date.now()}.bak`
  try {
    await rename(path, moved)
  } catch (error) {
    console.error('Failed to rename old temp file:', (error as Error).message)
    return
  }
  console.log(`Old temp file renamed to ${moved}`)
  setTimeout(safeUnlink, 1000, moved)
}
