const encoder = new TextEncoder()
const decoder = new TextDecoder('utf-8', { fatal: true })

export const toBytes = (text: string) => encoder.encode(text)

/** Raises an error when the bytes are no UTF-8 text. */
export const toText = (bytes: Uint8Array) => decoder.decode(bytes)

export function toBase64(bytes: Uint8Array) {
  let binary = ''
  for (const byte of bytes) binary += String.fromCharCode(byte)
  return btoa(binary)
}

/** Raises an error when the text is no Base64. */
export const fromBase64 = (text: string) => Uint8Array.from(atob(text), char => char.charCodeAt(0))
