/** Gets the list of languages that an interpretation can have, in its newest form. */
import { requireHttps } from '../fetch-binary'
import { httpGet } from '../http-get'

const LANGUAGE_CONFIG_MAX_BYTES = 20 * 1024 * 1024
const headers = { Accept: 'application/zip, application/octet-stream, */*' }

function requireSize(size: number) {
  if (size > LANGUAGE_CONFIG_MAX_BYTES) throw new Error('Language config download is too large')
}

export async function downloadLanguageConfig(address: unknown) {
  if (typeof address !== 'string' || !address.trim())
    throw new Error('Language config URL is required')
  // The service may still name it by http.
  const url = new URL(address.replace(/^http:/, 'https:'))
  return httpGet(url, { check: requireHttps, headers }, async answer => {
    const { status, length, body } = answer
    if (status < 200 || status > 299) throw new Error(`Language config download failed: ${status}`)
    requireSize(length)
    const chunks: Buffer[] = []
    let size = 0
    for await (const chunk of body) {
      size += chunk.length
      requireSize(size)
      chunks.push(chunk)
    }
    return new Uint8Array(Buffer.concat(chunks))
  })
}
