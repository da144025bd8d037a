// Types and style of the whole tree.
import { spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { root } from './set-up.mjs'

/**
 * The keys are the names that the error message gives. Node itself runs the files, so each path is
 * a script, relative to the root.
 */
const checks = {
  style: ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'],
  'types of the shell, the host layer and the service': [
    'node_modules/typescript/bin/tsc',
    '-p',
    'tsconfig.node.json',
  ],
  'types of the pages': ['node_modules/vue-tsc/bin/vue-tsc.js', '-p', 'tsconfig.screens.json'],
}

export async function check() {
  // All checks run side by side. A failed one resolves to its name instead of rejecting, so the
  // others still finish and one error names them all.
  const failed = await Promise.all(
    Object.entries(checks).map(
      ([name, args]) =>
        new Promise(resolve => {
          spawn(process.execPath, args, { cwd: root, stdio: 'inherit' }).once('exit', code =>
            resolve(code === 0 ? [] : [name]),
          )
        }),
    ),
  )
  const names = failed.flat()
  if (names.length > 0) throw new Error(`Failed: ${names.join(', ')}`)
  console.log('Types and style are in order.')
}

// An import of `check` must not start it.
if (process.argv[1] === fileURLToPath(import.meta.url)) await check()
