// npm run bench: one line for each figure, with its ratio and the aim.
import { installHost, installPackages } from './set-up.mjs'

installPackages()
installHost({ tests: true })

const { runnerImport } = await import('vite')
const { build } = await import('./build.mjs')
const { startDisplay } = await import('./display.mjs')

await build()
const stopDisplay = await startDisplay()
try {
  await runnerImport('./tests/bench/main.ts', { configFile: 'vite.config.ts', root: '.' })
} finally {
  stopDisplay()
}
