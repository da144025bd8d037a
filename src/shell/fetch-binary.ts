import { httpGet } from './http-get'

export function requireHttps({ protocol }: URL) {
  if (protocol !== 'https:') throw new Error(`Only https is allowed, not ${protocol}`)
}

/** Gets a file for a page that may not fetch it itself, over https and through one redirect at most. */
export const fetchBinary = async (address: string) =>
  httpGet(new URL(address), { check: requireHttps, mostRedirects: 1 }, async answer => {
    if (answer.status !== 200) throw new Error(`fetch failed: ${answer.status}`)
    const chunks: Buffer[] = []
    for await (const chunk of answer.body) chunks.push(chunk)
    return new Uint8Array(Buffer.concat(chunks))
  })
