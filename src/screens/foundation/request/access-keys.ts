import { cbc } from '@noble/ciphers/aes.js'
import { requiredEnv } from '@/common/build-env'
import { fromBase64, toBytes, toText } from './encoding'

/** Deciphers a stored access key. The clear text lives in memory only: never store or log it. */
export function signVerifyDecrypt(ciphertext: string) {
  const vector = new Uint8Array(16)
  vector.set(toBytes(requiredEnv('ACCESSKEY_CIPHER_IV')))
  const key = toBytes(requiredEnv('ACCESSKEY_CIPHER_KEY'))
  return toText(cbc(key, vector).decrypt(fromBase64(ciphertext)))
}
