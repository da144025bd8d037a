// Brings a fresh machine to the point where the application can be built, started and tested.
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, lstatSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
const modules = join(root, 'node_modules')
const installed = join(modules, '.installed')

/** Installs the locked packages when they are missing or belong to another lock file. */
export function installPackages() {
  // A linked folder belongs to another checkout, and an installation here would empty it there.
  if (lstatSync(modules, { throwIfNoEntry: false })?.isSymbolicLink()) return
  const lock = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  if (existsSync(installed) && readFileSync(installed, 'utf8') === lock) return
  console.log('Installing packages…')
  const result = spawnSync(npm, ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (result.status !== 0) fail('The packages could not be installed (npm ci failed).')
  writeFileSync(installed, lock)
}

/** Whether Electron's own binary is there, or can be fetched by its start script. */
export function chooseHost() {
  if (process.env.APP_HOST) return process.env.APP_HOST
  const folder = join(root, 'node_modules', 'electron')
  const pathFile = join(folder, 'path.txt')
  const real =
    existsSync(pathFile) && existsSync(join(folder, 'dist', readFileSync(pathFile, 'utf8')))
  return real || process.platform !== 'linux' ? 'electron' : 'chromium'
}

/** Installs Chromium and, for tests, a virtual display where Debian's packages can be had. */
export function installBrowser({ display = false } = {}) {
  const wanted = [
    [
      ['chromium', 'google-chrome', 'chrome'],
      ['chromium', 'chromium-sandbox', 'fonts-noto-cjk'],
    ],
    ...(display
      ? [
          [['Xvfb'], ['xvfb']],
          [['openbox'], ['openbox']],
        ]
      : []),
  ]
  const missing = wanted
    .filter(([programs]) => !process.env.CHROMIUM_PATH && !programs.some(onPath))
    .flatMap(([, packages]) => packages)
  if (missing.length === 0) return
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    console.log(`Installing ${missing.join(', ')}…`)
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    const options = { env, stdio: ['ignore', 'ignore', 'inherit'] }
    spawnSync('apt-get', ['update', '-qq'], options)
    const result = spawnSync(
      'apt-get',
      ['install', '-y', '-qq', '--no-install-recommends', ...missing],
      options,
    )
    if (result.status === 0) return
  }
  const message = `Please install: ${missing.join(' ')}`
  if (missing.includes('chromium')) fail(message)
  console.log(`${message} (tests run without a display until then)`)
}

export function onPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, program)))
}

export function run(program, args, options = {}) {
  return execFileSync(program, args, { cwd: root, stdio: 'inherit', ...options })
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}
