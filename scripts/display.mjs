// A virtual display with a window manager of its own, so that tests never touch the desktop of whoever runs them.
import { spawn } from 'node:child_process'

/** Starts the display and sets DISPLAY; gives back what ends it. Other systems than Linux have no such thing. */
export async function startDisplay() {
  if (process.platform !== 'linux') return () => {}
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
  const manager = await startManager()
  return () => {
    manager.kill()
    server.kill()
  }
}

/** Ready for windows: they would have to do without a manager that comes later. */
async function startManager() {
  const manager = spawn('openbox', ['--startup', 'echo ready'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  await new Promise((resolve, reject) => {
    manager.stdout.once('data', resolve)
    manager.once('exit', () => reject(new Error('The window manager did not start.')))
  })
  return manager
}
