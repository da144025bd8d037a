import { existsSync } from 'node:fs'
import { open, stat } from 'node:fs/promises'
import { dirname, extname, resolve } from 'node:path'
import { app } from 'electron'
import type { DownloadResult } from '../bridge/contract'
import { isWindows } from '../system'

const SMALLEST = 1024
const LARGEST = 500 * 1024 * 1024

const extensions = isWindows ? ['.exe', '.msi'] : ['.dmg', '.pkg']

/** Raises an error unless the downloaded file can be an installer of this system. */
export async function checkInstallerFile({ filePath, fileName }: DownloadResult) {
  if (!existsSync(filePath)) throw new Error('Downloaded file not found')
  const extension = extname(fileName).toLowerCase()
  if (!extensions.includes(extension)) {
    const allowed = extensions.join(', ')
    throw new Error(`File type not allowed: ${extension}. Only ${allowed} are permitted.`)
  }
  if (dirname(resolve(filePath)) !== resolve(app.getPath('temp'))) {
    throw new Error('File path validation failed')
  }
  const { size } = await stat(filePath)
  if (size < SMALLEST || size > LARGEST) throw new Error('File size validation failed')
  if (extension === '.exe' && !(await isProgram(filePath))) {
    throw new Error('Invalid executable file format')
  }
}

async function isProgram(path: string) {
  const file = await open(path)
  try {
    const { buffer } = await file.read(Buffer.alloc(2), 0, 2, 0)
    return buffer.toString('latin1') === 'MZ'
  } finally {
    await file.close()
  }
}
