// npm start: the application with the local service, on a fresh machine too.
import { chooseHost, installBrowser, installPackages, root } from './set-up.mjs'

installPackages()
const host = chooseHost()
if (host === 'chromium') installBrowser()

const { fork, spawn } = await import('node:child_process')
const { join } = await import('node:path')
const { build } = await import('./build.mjs')

console.log('Building…')
await build()

const service = fork(join(root, 'dist/service/main.cjs'), { cwd: root })
const { origin, certificate } = await new Promise((resolve, reject) => {
  service.once('message', resolve)
  service.once('exit', () => reject(new Error('The local service ended before it was ready.')))
})

console.log(
  host === 'electron'
    ? 'Starting in Electron.'
    : `Starting in Chromium, since Electron's binary is not here${process.env.DISPLAY ? '.' : ' (no display: the window stays invisible).'}`,
)
const trust = `--ignore-certificate-errors-spki-list=${certificate.spki}`
const env = {
  ...process.env,
  APP_SERVICE: new URL(origin).host,
  NODE_EXTRA_CA_CERTS: certificate.path,
  HOST_CHROMIUM_FLAGS: [process.env.HOST_CHROMIUM_FLAGS, trust].filter(Boolean).join(' '),
}
const args =
  host === 'electron'
    ? ['node_modules/electron/cli.js', trust, '.']
    : ['-r', './dist/host/register.cjs', 'dist/shell/main.cjs']
const application = spawn(process.execPath, args, { cwd: root, env, stdio: 'inherit' })

for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => application.kill(signal))
application.once('exit', code => {
  service.kill()
  process.exitCode = code ?? 0
})
