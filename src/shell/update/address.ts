import { requiredEnv } from '@/common/build-env'
import { DownloadFailure } from './failures'

function allowedDomains() {
  return requiredEnv('UPDATE_ALLOWED_DOMAINS')
    .split(',')
    .map(domain => domain.trim())
    .filter(Boolean)
}

/** An update comes from our own hosts only, whichever of them a redirect names. */
export function requireAllowedHost({ hostname }: URL) {
  if (allowedDomains().some(domain => hostname === domain || hostname.endsWith(`.${domain}`)))
    return
  throw new DownloadFailure(
    'FORBIDDEN_URL',
    'Download URL not allowed. Only official domains are permitted.',
  )
}

export function parseDownloadAddress(address: string) {
  if (!address.startsWith('https://')) {
    throw new DownloadFailure('INVALID_URL', 'Only HTTPS URLs are allowed')
  }
  if (!URL.canParse(address)) throw new DownloadFailure('INVALID_URL', 'Invalid URL format')
  const url = new URL(address)
  requireAllowedHost(url)
  return url
}
