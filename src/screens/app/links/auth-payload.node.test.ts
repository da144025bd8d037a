import { createDecipheriv, generateKeyPairSync, privateDecrypt } from 'node:crypto'
import { expect, it } from 'vitest'
import { encryptAuthPayload } from './auth-payload'

it('gives the login to the holder of the private key, in a text that an address can carry', async () => {
  const { publicKey, privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
  const login = { session: 's-1', userInfo: '{"nickname":"林晓"}', accountType: null }
  const pem = publicKey.export({ type: 'spki', format: 'pem' }).toString()

  const text = await encryptAuthPayload(login, pem)
  expect(text).toMatch(/^[\w.-]+$/)

  const [wrapped, iv, sealed] = text.split('.').map(part => Buffer.from(part, 'base64url'))
  const key = privateDecrypt({ key: privateKey, oaepHash: 'sha256' }, wrapped!)
  const decipher = createDecipheriv('aes-256-gcm', key, iv!).setAuthTag(sealed!.subarray(-16))
  const payload =
    decipher.update(sealed!.subarray(0, -16), undefined, 'utf8') + decipher.final('utf8')
  expect(JSON.parse(payload)).toEqual({ ...login, issuedAt: expect.any(Number) })
})
