// A virtual display with a window manager of its own, so that tests never touch the desktop of whoever runs them.
import { spawn } from 'node:child_process'
import { onPath } from './set-up.mjs'

/** Starts the display and sets DISPLAY; gives back what ends it. Without Xvfb tests run headless. */
export async function startDisplay() {
  if (process.platform !== 'linux' || !onPath('Xvfb')) {
    delete process.env.DISPLAY
    return () => {}
  }
  const server = spawn(
    'Xvfb',
    ['-displayfd', '3', '-screen', '0', '1600x900x24', '-nolisten', 'tcp'],
    {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    },
  )
  const number = await new Promise((resolve, reject) => {
    server.stdio[3].once('data', data => resolve(String(data).trim()))
    server.once('exit', () => reject(new Error('The virtual display did not start.')))
  })
  process.env.DISPLAY = `:${number}`
  const manager = onPath('openbox') && spawn('openbox', [], { stdio: 'ignore' })
  return () => {
    if (manager) manager.kill()
    server.kill()
  }
}
