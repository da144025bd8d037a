import { requiredEnv } from '@/common/build-env'
import { fromBase64, toBase64 } from '../../foundation/request/encoding'

export interface AuthPayload {
  session: string | null
  userInfo: string | null
  accountType: string | null
}

const WRAPPING = { name: 'RSA-OAEP', hash: 'SHA-256' }

/**
 * Enciphers the login for the website alone: a fresh AES-256-GCM key carries the payload, and the
 * website's public key carries that key. The result is "key.vector.payload", each part in URL-safe
 * Base64; `issuedAt` (milliseconds) lets the website refuse an address that was kept.
 */
export async function encryptAuthPayload(
  login: AuthPayload,
  publicKeyPem = requiredEnv('WEBSITE_PUBLIC_KEY'),
) {
  const websiteKey = await crypto.subtle.importKey('spki', fromPem(publicKeyPem), WRAPPING, false, [
    'encrypt',
  ])
  const key = crypto.getRandomValues(new Uint8Array(32))
  const iv = crypto.getRandomValues(new Uint8Array(12))
  const cipher = await crypto.subtle.importKey('raw', key, 'AES-GCM', false, ['encrypt'])
  const payload = new TextEncoder().encode(JSON.stringify({ ...login, issuedAt: Date.now() }))

  const parts = await Promise.all([
    crypto.subtle.encrypt(WRAPPING, websiteKey, key),
    iv.buffer,
    crypto.subtle.encrypt({ name: 'AES-GCM', iv }, cipher, payload),
  ])
  return parts.map(toUrlSafeBase64).join('.')
}

const fromPem = (pem: string) => fromBase64(pem.replace(/-----[^-]+-----|\s/g, ''))

const toUrlSafeBase64 = (bytes: ArrayBuffer) =>
  toBase64(new Uint8Array(bytes)).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
