import { expect, it, vi } from 'vitest'
import { verifyInstaller } from './signature'

const spctl = vi.hoisted(() => vi.fn())
vi.mock('../system', () => ({ isMac: true, isWindows: false }))
vi.mock('node:child_process', () => ({
  execFile: (_program: string, args: string[], _options: object, done: (...a: unknown[]) => void) =>
    done(null, { stdout: '', stderr: spctl(args) }),
}))

const assessment = (source: string, origin: string, more = '') =>
  `/tmp/setup.pkg: accepted\nsource=${source}\n${more}origin=${origin}\n`

it.each([
  ['Notarized Developer ID', 'Developer ID Installer: Local publisher', true],
  ['Developer ID', 'Developer ID Application: Local publisher', true],
  ['Notarized Developer ID', 'Developer ID Installer: Local publisher of others', false],
  ['Notarized Developer ID', 'Developer ID Installer: Somebody', false],
  // With the assessment switched off, the system accepts a name that anybody gave himself.
  ['no usable signature', 'Developer ID Installer: Local publisher', false],
])('judges an installer of macOS from "%s", "%s": %s', async (source, origin, isGood) => {
  spctl.mockReturnValue(assessment(source, origin, 'override=security disabled\n'))
  const verification = verifyInstaller('/tmp/setup.pkg')
  if (isGood) await verification
  else await expect(verification).rejects.toThrow('signature')
  expect(spctl.mock.lastCall?.[0]).toContain('install')
})
