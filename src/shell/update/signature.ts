import { execFile } from 'node:child_process'
import { extname, join } from 'node:path'
import { promisify } from 'node:util'
import { requiredEnv } from '@/common/build-env'
import { isMac, isWindows } from '../system'

const run = promisify(execFile)

/** A check asks the network whether a certificate was revoked, so it may take a while. */
const LIMIT = 60_000

/** Raises an error unless the system finds the file intact and signed by the publisher of the settings. */
export async function verifyInstaller(path: string) {
  const publisher = requiredEnv('UPDATE_PUBLISHER')
  if (isWindows) await verifyAuthenticode(path, publisher)
  if (isMac) await verifyDeveloperId(path, publisher)
}

/** The file and the publisher reach the script as variables, never as a part of its text. */
const AUTHENTICODE = [
  `$ErrorActionPreference = 'Stop'`,
  '$signature = Get-AuthenticodeSignature -LiteralPath $env:INSTALLER_PATH',
  `if ($signature.Status -ne 'Valid') { exit 2 }`,
  `$signer = $signature.SignerCertificate.GetNameInfo('SimpleName', $false)`,
  'if ($signer -cne $env:INSTALLER_PUBLISHER) { exit 3 }',
  'exit 0',
].join('; ')

async function verifyAuthenticode(path: string, publisher: string) {
  const system = process.env.SystemRoot ?? 'C:\\Windows'
  const program = join(system, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe')
  // Modules of a newer PowerShell, which may have started the application, don't load in this one.
  const { PSModulePath: _, ...env } = process.env
  try {
    await run(program, ['-NoProfile', '-NonInteractive', '-Command', AUTHENTICODE], {
      env: { ...env, INSTALLER_PATH: path, INSTALLER_PUBLISHER: publisher },
      timeout: LIMIT,
      windowsHide: true,
    })
  } catch (cause) {
    throw refused(cause)
  }
}

const assessments: Readonly<Record<string, string[]>> = {
  '.pkg': ['--type', 'install'],
  '.dmg': ['--type', 'open', '--context', 'context:primary-signature'],
}

async function verifyDeveloperId(path: string, publisher: string) {
  const assessment = assessments[extname(path).toLowerCase()] ?? []
  const args = ['--assess', '--verbose=4', ...assessment, path]
  const { stdout, stderr } = await run('/usr/sbin/spctl', args, { timeout: LIMIT }).catch(cause => {
    throw refused(cause)
  })
  if (!isFromDeveloper(stdout + stderr, publisher)) throw refused()
}

/**
 * Where the user has switched the assessment off, every file is accepted: so the rule that matched
 * has to be the one for developers known to the system's maker.
 */
function isFromDeveloper(assessment: string, publisher: string) {
  const value = (name: string) => new RegExp(`^${name}=(.*)$`, 'm').exec(assessment)?.[1]
  const signer = value('origin')?.replace(/^Developer ID (Application|Installer): /, '')
  return /^(Notarized )?Developer ID$/.test(value('source') ?? '') && signer === publisher
}

const refused = (cause?: unknown) =>
  new Error("The installer's signature is not the publisher's", { cause })
