import { fork } from 'node:child_process'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import type { Process, Shell, StartOptions } from './host'

const REGISTER = join(import.meta.dirname, '../../dist/host/register.cjs')

interface Reply {
  call: number
  value?: unknown
  error?: string
}

/** Runs the application in plain Node with the host layer. */
export async function startInChromium(options: StartOptions): Promise<Process> {
  const { main, args, env, trustedKey, userData } = options
  const flags = trustedKey ? `--ignore-certificate-errors-spki-list=${trustedKey}` : ''
  const child = fork(main, args, {
    execArgv: ['-r', REGISTER],
    env: {
      ...process.env,
      ...env,
      APP_TEST: '1',
      APP_USER_DATA: userData,
      HOST_CHROMIUM_FLAGS: [env.HOST_CHROMIUM_FLAGS, flags].filter(Boolean).join(' '),
    },
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
  })
  let output = ''
  for (const stream of [child.stdout!, child.stderr!]) {
    stream.setEncoding('utf8').on('data', text => {
      output += text
    })
  }
  const exited = new Promise<number | null>(resolve => child.once('exit', resolve))

  const waiting = new Map<number, (reply: Reply) => void>()
  let lastCall = 0
  child.on('message', (reply: Reply) => waiting.get(reply.call)?.(reply))
  exited.then(() => {
    for (const settle of waiting.values()) settle({ call: 0, error: 'The application has ended' })
  })
  function ask<T>(command: string, ...args: unknown[]) {
    return new Promise<T>((resolve, reject) => {
      const call = ++lastCall
      waiting.set(call, ({ value, error }) => {
        waiting.delete(call)
        if (error) reject(new Error(`${error}\n${output}`))
        else resolve(value as T)
      })
      child.send({ call, command, args }, error => {
        if (error) waiting.get(call)?.({ call, error: String(error) })
      })
    })
  }

  const kill = () => ask<void>('kill').catch(() => {})
  // The host layer knows every command by the name that it has here.
  const shell = new Proxy({ kill } as Shell, {
    get: (own, name: keyof Shell) => own[name] ?? ((...args: unknown[]) => ask(name, ...args)),
  })
  const browser = await chromium.connectOverCDP(await ask<string>('endpoint'))
  return {
    shell,
    pages: () =>
      browser
        .contexts()
        .flatMap(context => context.pages())
        .filter(page => !page.url().startsWith('data:') && !page.url().endsWith('/host-hub')),
    output: () => output,
    exited,
    kill: () => child.kill('SIGKILL'),
  }
}
