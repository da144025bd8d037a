import { createCipheriv, createDecipheriv } from 'node:crypto'
import { accountClient } from '../keys'

/** Key and vector of the account service's bodies are both the secret's first 16 characters. */
const key = Buffer.from(accountClient.accessKeySecret.slice(0, 16), 'utf8')

/** The text inside an enciphered body; nothing when it can't be deciphered. */
export function openEnvelope(body: string) {
  if (!/^[A-Za-z0-9+/]+={0,2}$/.test(body)) return undefined
  try {
    const decipher = createDecipheriv('aes-128-cbc', key, key)
    const bytes = Buffer.concat([decipher.update(body, 'base64'), decipher.final()])
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return undefined
  }
}

export function sealEnvelope(text: string) {
  const cipher = createCipheriv('aes-128-cbc', key, key)
  return cipher.update(text, 'utf8', 'base64') + cipher.final('base64')
}
