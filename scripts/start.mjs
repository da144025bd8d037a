// npm start: the application with the local service, on a fresh machine too.
import { fork, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { connect } from 'node:tls'
import { chooseHost, electronProgram, installHost, installPackages, root } from './set-up.mjs'

installPackages()
installHost()
const host = chooseHost()

if (existsSync(join(root, 'dist/shell/main.cjs')) && (await isRunning())) {
  console.log('The application is running already: its window comes to the front.')
  startApplication()
} else {
  const { build } = await import('./build.mjs')
  console.log('Building…')
  await build()
  await startWithService()
}

async function startWithService() {
  const service = fork(join(root, 'dist/service/main.cjs'), options())
  // It says itself why it can't start.
  const giveUp = code => process.exit(code ?? 1)
  service.once('exit', giveUp)
  const [{ origin, certificate }] = await once(service, 'message')
  service.off('exit', giveUp)

  const hidden = process.env.DISPLAY ? '' : ' (no display: the window stays invisible)'
  console.log(
    host === 'electron'
      ? 'Starting in Electron.'
      : `Starting in Chromium, since Electron's binary is not here${hidden}.`,
  )
  const trust = `--ignore-certificate-errors-spki-list=${certificate.spki}`
  const env = {
    APP_SERVICE: new URL(origin).host,
    NODE_EXTRA_CA_CERTS: certificate.path,
    HOST_CHROMIUM_FLAGS: [process.env.HOST_CHROMIUM_FLAGS, trust].filter(Boolean).join(' '),
  }
  const application = startApplication(env, [trust])
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => leave(application))
  application.once('exit', () => leave(service))
}

/** Left alone, both end in order; a signal would cut them off on Windows. */
function leave(child) {
  if (child.connected) child.disconnect()
}

function startApplication(env, switches = []) {
  // Electron refuses to run as root with its sandbox.
  if (process.getuid?.() === 0) switches.push('--no-sandbox')
  const application =
    host === 'electron'
      ? spawn(electronProgram(), [...switches, '.'], attached(env))
      : spawn(
          process.execPath,
          ['-r', './dist/host/register.cjs', 'dist/shell/main.cjs'],
          attached(env),
        )
  application.once('exit', code => {
    process.exitCode = code ?? 1
  })
  return application
}

/** The terminal's Ctrl+C reaches this process alone, which ends the others in order. */
function options(env) {
  const detached = process.platform !== 'win32'
  return { cwd: root, env: { ...process.env, ...env }, stdio: 'inherit', detached }
}

/** The application hears when this process ends without a word, and ends too. */
function attached(env) {
  return { ...options(env), stdio: ['inherit', 'inherit', 'inherit', 'ipc'] }
}

/** Whether an earlier start has its local service, known by the certificate, on the port. */
function isRunning() {
  const port = Number(process.env.SERVICE_PORT ?? 18443)
  return new Promise(resolve => {
    const socket = connect({ port, host: '127.0.0.1', rejectUnauthorized: false, timeout: 1000 })
    socket.once('secureConnect', () => {
      resolve(socket.getPeerCertificate().subject.CN === 'Local translation service')
      socket.destroy()
    })
    socket.once('timeout', () => socket.destroy())
    socket.once('error', () => {})
    socket.once('close', () => resolve(false))
  })
}
