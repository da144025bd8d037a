// npm test: types, style and every test, on a fresh machine too. Arguments go to the test runner.
import { installHost, installPackages, root } from './set-up.mjs'

installPackages()
installHost({ tests: true })

const { spawnSync } = await import('node:child_process')
const { build } = await import('./build.mjs')
const { check } = await import('./check.mjs')

const filters = process.argv.slice(2)
await Promise.all([filters.length === 0 && check(), build()])

const result = spawnSync(process.execPath, ['node_modules/vitest/vitest.mjs', 'run', ...filters], {
  cwd: root,
  stdio: 'inherit',
  // The build has set it to "production", which takes away what component tests look at.
  env: { ...process.env, NODE_ENV: 'test' },
})
process.exitCode = result.status ?? 1
