/** Gets the list of languages that an interpretation can have, in its newest form. */
import { net } from 'electron'

export const LANGUAGE_CONFIG_MAX_BYTES = 20 * 1024 * 1024
const TIME_LIMIT = 60_000
const TOO_LARGE = 'Language config download is too large'

export async function downloadLanguageConfig(address: unknown) {
  if (typeof address !== 'string' || !address.trim())
    throw new Error('Language config URL is required')
  const url = new URL(address)
  if (!['http:', 'https:'].includes(url.protocol))
    throw new Error('Language config URL must use HTTP or HTTPS')
  return new Promise<Uint8Array>((resolve, reject) => {
    const request = net.request({ url: url.href, redirect: 'manual' })
    const fail = (error: Error) => {
      clearTimeout(timer)
      reject(error)
      request.abort()
    }
    const timer = setTimeout(
      () => fail(new Error('Language config download timed out')),
      TIME_LIMIT,
    )
    request.setHeader('Accept', 'application/zip, application/octet-stream, */*')
    request.on('error', fail)
    const refuse = (status: number) => fail(new Error(`Language config download failed: ${status}`))
    request.on('redirect', refuse)
    request.on('response', response => {
      const { statusCode, headers } = response
      if (statusCode < 200 || statusCode > 299) return refuse(statusCode)
      if (Number(headers['content-length']) > LANGUAGE_CONFIG_MAX_BYTES)
        return fail(new Error(TOO_LARGE))
      const chunks: Buffer[] = []
      let length = 0
      response.on('data', chunk => {
        length += chunk.length
        if (length > LANGUAGE_CONFIG_MAX_BYTES) fail(new Error(TOO_LARGE))
        else chunks.push(chunk)
      })
      response.on('error', fail)
      response.on('aborted', () => fail(new Error('The connection was closed too early')))
      response.on('end', () => {
        clearTimeout(timer)
        resolve(new Uint8Array(Buffer.concat(chunks)))
      })
    })
    request.end()
  })
}
