import { cbc } from '@noble/ciphers/aes.js'
import { fromBase64, toBase64, toBytes, toText } from './encoding'

/** The peers take the first 16 characters of the access key's secret as key and as vector. */
function cipher(secret: string) {
  const key = toBytes(secret.slice(0, 16))
  return cbc(key, key)
}

export const sealText = (text: string, secret: string) =>
  toBase64(cipher(secret).encrypt(toBytes(text)))

/** A text that was not enciphered, as errors sometimes are not, stays as it is. */
export function openText(text: string, secret: string) {
  try {
    return toText(cipher(secret).decrypt(fromBase64(text))) || text
  } catch {
    return text
  }
}
