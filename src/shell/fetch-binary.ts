const REDIRECTS = [301, 302]

/** Gets a file for a page that may not fetch it itself, over https and through one redirect at most. */
export async function fetchBinary(address: string) {
  let response = await get(address)
  const location = response.headers.get('location')
  if (REDIRECTS.includes(response.status) && location) response = await get(location)
  if (response.status !== 200) throw new Error(`fetch failed: ${response.status}`)
  return new Uint8Array(await response.arrayBuffer())
}

async function get(address: string) {
  const url = new URL(address)
  if (url.protocol !== 'https:') throw new Error(`Only https is allowed, not ${url.protocol}`)
  try {
    return await fetch(url, { redirect: 'manual' })
  } catch (error) {
    throw error instanceof Error && error.cause ? error.cause : error
  }
}
