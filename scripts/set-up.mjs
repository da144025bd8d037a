// Brings a fresh machine to the point where the application can be built, started and tested.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, lstatSync, readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))

const npm = process.platform === 'win32' ? 'npm.cmd' : 'npm'
const modules = join(root, 'node_modules')
const installed = join(modules, '.installed')
const browsers = ['chromium', 'chromium-browser', 'google-chrome']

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

/** Electron, but on Linux an installed Chromium in its place unless Electron's binary is there. */
export function chooseHost() {
  if (process.env.APP_HOST) return process.env.APP_HOST
  const folder = join(modules, 'electron')
  const pathFile = join(folder, 'path.txt')
  const real =
    existsSync(pathFile) && existsSync(join(folder, 'dist', readFileSync(pathFile, 'utf8')))
  return real || process.platform !== 'linux' ? 'electron' : 'chromium'
}

/** The path of Electron's program, which is fetched at its first use. */
export function electronProgram() {
  try {
    return createRequire(import.meta.url)('electron')
  } catch (error) {
    fail(error.message)
  }
}

/** Installs what runs the application and, for tests, a browser and a virtual display too. */
export function installHost({ tests = false } = {}) {
  const host = chooseHost()
  if (host === 'electron') electronProgram()
  if (process.platform !== 'linux') return
  const missing = []
  if ((tests || host === 'chromium') && !process.env.CHROMIUM_PATH && !browsers.some(onPath)) {
    missing.push('chromium', 'chromium-sandbox', 'fonts-noto-cjk')
  }
  if (tests && !onPath('Xvfb')) missing.push('xvfb')
  if (tests && !onPath('openbox')) missing.push('openbox')
  if (missing.length === 0 || installWithApt(missing)) return
  const command = onPath('apt-get') ? 'sudo apt-get install ' : ''
  fail(`Please install first: ${command}${missing.join(' ')}`)
}

function installWithApt(names) {
  if (process.getuid?.() !== 0 || !onPath('apt-get')) return false
  console.log(`Installing ${names.join(', ')}…`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  const options = { env, stdio: ['ignore', 'ignore', 'inherit'] }
  spawnSync('apt-get', ['update', '-qq'], options)
  const install = ['install', '-y', '-qq', '--no-install-recommends', ...names]
  return spawnSync('apt-get', install, options).status === 0
}

export function onPath(program) {
  return (process.env.PATH ?? '').split(delimiter).some(folder => existsSync(join(folder, program)))
}

export function fail(message) {
  console.error(message)
  process.exit(1)
}
