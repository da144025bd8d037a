import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'

const readers: Partial<Record<NodeJS.Platform, () => string | undefined>> = {
  win32: () =>
    /MachineGuid\s+REG_SZ\s+(\S+)/.exec(
      run('reg', ['query', 'HKLM\\SOFTWARE\\Microsoft\\Cryptography', '/v', 'MachineGuid']),
    )?.[1],
  darwin: () =>
    /"IOPlatformUUID" = "([^"]+)"/.exec(
      run('ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice']),
    )?.[1],
  linux: () => readFileSync('/etc/machine-id', 'utf8').trim(),
}

let known: string | undefined

/** A text that stays the same on one computer; a digest, so that the system's own id stays here. */
export function machineId() {
  if (known) return known
  const id = readers[process.platform]?.()
  if (!id) throw new Error(`No machine identifier on ${process.platform}`)
  known = createHash('sha256').update(id).digest('hex')
  return known
}

function run(program: string, args: string[]) {
  return execFileSync(program, args, { encoding: 'utf8', windowsHide: true, timeout: 5000 })
}
