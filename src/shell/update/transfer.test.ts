import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { globalAgent } from 'node:https'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { fileBytes } from '../../../service/files'
import { type Service, startService } from '../../../service/server'
import { limits } from '../http-get'
import { mapNetworkError } from './failures'
import { downloadFile } from './transfer'

vi.mock('electron', () => import('../../../host/net'))

const folder = mkdtempSync(join(tmpdir(), 'transfer-test-'))
const path = join(folder, 'setup.exe')
let service: Service

beforeAll(async () => {
  service = await startService({ port: 0 })
  globalAgent.options.ca = readFileSync(service.certificate.path)
})
afterAll(async () => {
  await service.close()
  rmSync(folder, { recursive: true })
})

function download(address: string, onProgress = () => {}) {
  const controller = new AbortController()
  return downloadFile(new URL(address, service.origin), path, { controller, onProgress })
}

const size = 1_500_001
const file = `/files/bytes/${size}/setup.exe`
const slow = `${file}?rate=2000000`
const redirected = (times: number, to: string) =>
  `/files/redirect/${times}?to=${encodeURIComponent(to)}`

it.each([
  ['of announced size', slow, size],
  ['of unknown size', `${slow}&length=no`, 0],
  ['behind five redirects', redirected(5, slow), size],
])('brings a file %s and tells its progress', async (_, address, total) => {
  const onProgress = vi.fn()
  expect(await download(address, onProgress)).toBe(size)
  expect(readFileSync(path).equals(fileBytes('setup.exe', 0, size))).toBe(true)
  const { transferred, percent, bytesPerSecond } = onProgress.mock.lastCall?.[0] ?? {}
  expect(onProgress.mock.lastCall?.[0].total).toBe(total)
  expect(percent).toBe(total && Math.round((transferred / size) * 100))
  expect(bytesPerSecond).toBeGreaterThan(100_000)
})

it.each([
  ['a sixth redirect', redirected(6, file), 'DOWNLOAD_ERROR', /^Too many redirects$/],
  ['another status', '/files/none', 'DOWNLOAD_ERROR', /^HTTP 404$/],
  ['an unencrypted redirect', redirected(1, 'http://localhost/a.exe'), 'DOWNLOAD_ERROR', /http:/],
  ['a redirect to a foreign host', redirected(2, 'https://127.0.0.2/a.exe'), 'FORBIDDEN_URL', /./],
  ['a host that only ends alike', 'https://notlocalhost/a.exe', 'FORBIDDEN_URL', /./],
  ['an early end', `${file}?cut=100000`, 'CONNECTION_RESET', /./],
  ['silence', `${file}?stall=100000`, 'TIMEOUT', /./],
])('gives up at %s', async (_, address, code, message) => {
  limits.silence = code === 'TIMEOUT' ? 300 : 10_000
  const error = await download(address).catch(mapNetworkError)
  expect(error).toEqual({ code, message: expect.stringMatching(message) })
})

it.each([
  ['net::ERR_NAME_NOT_RESOLVED', 'NETWORK_ERROR'],
  ['net::ERR_CONNECTION_TIMED_OUT', 'TIMEOUT'],
  ['net::ERR_CONTENT_LENGTH_MISMATCH', 'CONNECTION_RESET'],
  ['net::ERR_CONNECTION_REFUSED', 'CONNECTION_REFUSED'],
  ['net::ERR_CERT_DATE_INVALID', 'DOWNLOAD_ERROR'],
])('tells of %s as %s', (message, code) =>
  expect(mapNetworkError(new Error(message)).code).toBe(code),
)
