/** Enciphers a password for the service, which alone can read it. */
export async function encryCode(password: string, publicKey: string) {
  if (!password) return ''
  const { JSEncrypt } = await import('jsencrypt')
  const cipher = new JSEncrypt()
  cipher.setPublicKey(publicKey)
  const enciphered = cipher.encrypt(password)
  if (!enciphered) throw new Error('The password could not be enciphered')
  return enciphered
}
