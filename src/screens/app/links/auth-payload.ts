import { requiredEnv } from '@/common/build-env'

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

function fromPem(pem: string) {
  const base64 = pem.replace(/-----[^-]+-----|\s/g, '')
  return Uint8Array.from(atob(base64), character => character.charCodeAt(0))
}

function toUrlSafeBase64(bytes: ArrayBuffer) {
  const binary = Array.from(new Uint8Array(bytes), byte => String.fromCharCode(byte)).join('')
  return btoa(binary).replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')
}
