import { type ClientRequest, net } from 'electron'

const REDIRECTS = [301, 302]
/** How long nothing may arrive. */
const LONGEST_SILENCE = 30_000

interface Answer {
  status: number
  /** Where the file has moved to. */
  location?: string
  body?: Buffer[]
}

/**
 * Gets a file for a page that may not fetch it itself, over https and through one redirect at most. The
 * browser's own network knows the system's proxy.
 */
export async function fetchBinary(address: string) {
  let answer = await get(address)
  if (answer.location && REDIRECTS.includes(answer.status)) answer = await get(answer.location)
  if (answer.status !== 200) throw new Error(`fetch failed: ${answer.status}`)
  return new Uint8Array(Buffer.concat(answer.body ?? []))
}

async function get(address: string) {
  const url = new URL(address)
  if (url.protocol !== 'https:') throw new Error(`Only https is allowed, not ${url.protocol}`)
  const request = net.request({ url: url.href, redirect: 'manual' })
  const silence = setTimeout(() => request.abort(), LONGEST_SILENCE)
  try {
    return await answerOf(request, () => silence.refresh())
  } finally {
    clearTimeout(silence)
  }
}

function answerOf(request: ClientRequest, onSign: () => void) {
  return new Promise<Answer>((resolve, reject) => {
    // The request ends here: nobody follows the redirect.
    request.on('redirect', (status, _, location) => resolve({ status, location }))
    request.on('response', response => {
      onSign()
      const body: Buffer[] = []
      response.on('data', chunk => {
        onSign()
        body.push(chunk)
      })
      response.on('end', () => resolve({ status: response.statusCode, body }))
      response.on('error', reject)
      response.on('aborted', () => reject(new Error('The connection was closed too early')))
    })
    request.on('abort', () => reject(new Error('The server has fallen silent')))
    request.on('error', reject)
    request.end()
  })
}
