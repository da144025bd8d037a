/*
 * Opens links and files with the platform's own opener program, or merely records them when under
 * test. `openExternal()` rejects if that program can't be started, while `openPath()` never
 * rejects for it and returns the message as text, empty for success.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import type { Shell } from 'electron'
import { offered } from './not-offered'
import { opened, underTest } from './test-record'

const openers: Partial<Record<NodeJS.Platform, [string, string[]]>> = {
  darwin: ['open', []],
  win32: ['rundll32', ['url.dll,FileProtocolHandler']],
}

function openWithSystem(target: string) {
  const [program, args] = openers[process.platform] ?? ['xdg-open', []]
  return new Promise<void>((resolve, reject) => {
    const child = spawn(program, [...args, target], { stdio: 'ignore', detached: true })
    child.once('error', reject)
    // Success means that the opener has started, not that it could open the target. Without
    // `unref()` the child would keep this process from ending.
    child.once('spawn', () => {
      child.unref()
      resolve()
    })
  })
}

/** Hands addresses and files to the system's own programs. */
export const shell = offered('shell', {
  async openExternal(url: string) {
    if (underTest) opened.links.push(url)
    else await openWithSystem(url)
  },
  async openPath(path: string) {
    if (!existsSync(path)) return 'The file does not exist.'
    if (underTest) {
      opened.paths.push(path)
      return ''
    }
    return openWithSystem(path).then(
      () => '',
      (error: Error) => error.message,
    )
  },
}) satisfies Pick<Shell, 'openExternal' | 'openPath'>
