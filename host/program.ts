/*
 * Finds a Chromium program by trying a list of paths in order and taking the first that exists.
 */
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/**
 * A program name becomes one candidate for each folder of PATH, in PATH's order.
 */
const onPath = (program: string) =>
  (process.env.PATH ?? '').split(delimiter).map(folder => join(folder, program))

const binaries: Partial<Record<NodeJS.Platform, string[]>> = {
  linux: [
    // Debian's program itself: the one on the path is a script around it.
    '/usr/lib/chromium/chromium',
    ...['chromium', 'chromium-browser', 'google-chrome'].flatMap(onPath),
  ],
  darwin: [
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
    '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ],
  win32: [
    join(process.env.PROGRAMFILES ?? '', 'Google/Chrome/Application/chrome.exe'),
    join(process.env.LOCALAPPDATA ?? '', 'Google/Chrome/Application/chrome.exe'),
    join(process.env['PROGRAMFILES(X86)'] ?? '', 'Microsoft/Edge/Application/msedge.exe'),
  ],
}

/** The Chromium that is installed on this machine. */
export function findChromium() {
  // CHROMIUM_PATH comes first, but a path there that doesn't exist falls through to the usual
  // places. On a platform without an entry it is the only candidate.
  const candidates = [process.env.CHROMIUM_PATH ?? '', ...(binaries[process.platform] ?? [])]
  const found = candidates.find(path => path && existsSync(path))
  if (!found)
    throw new Error('No Chromium found. Install it, or name its program in CHROMIUM_PATH.')
  return found
}
