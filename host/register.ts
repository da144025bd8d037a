/**
 * Loaded before the application by `node -r`: gives it Electron's API over an installed Chromium, on
 * machines without Electron's own binary.
 */
import Module from 'node:module'
import { electron } from './electron'
import { start } from './start'

type Loader = { _load(request: string, ...rest: unknown[]): unknown }

const loader = Module as unknown as Loader
const load = loader._load
loader._load = function (request, ...rest) {
  return request === 'electron' ? electron : load.call(this, request, ...rest)
}

// The application's main script runs first: it may still choose folders and switches.
setImmediate(start)
