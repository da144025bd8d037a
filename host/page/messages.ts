import { createCodec } from '../codec'
import type { FromPage, ToPage } from '../wire'

/** A page's half of the message channel to the shell. */
const codec = createCodec({
  encode: bytes => bytes.toBase64(),
  decode: text => Uint8Array.fromBase64(text),
})

declare global {
  interface Uint8Array {
    toBase64(): string
  }
  interface Uint8ArrayConstructor {
    fromBase64(text: string): Uint8Array<ArrayBuffer>
  }
}

export interface Channel {
  post(message: FromPage): void
  /** Leaves an object where the shell can look at it itself, beyond what messages carry. */
  hand(value: object): void
  onMessage(listener: (message: ToPage) => void): void
}

/** Takes the binding out of the page's sight, and leaves the entrance for the shell's messages. */
export function openChannel(name: string): Channel | undefined {
  const scope = globalThis as unknown as Record<string, ((text: string) => void) | undefined>
  const binding = scope[name]
  if (!binding) return undefined
  delete scope[name]
  let listener: (message: ToPage) => void = () => {}
  let pieces: string[] = []
  function receive(piece: string, isLast: boolean) {
    pieces.push(piece)
    if (!isLast) return
    const text = pieces.join('')
    pieces = []
    listener(codec.decode(text) as ToPage)
  }
  const entrance = Object.assign(receive, { handed: undefined as object | undefined })
  Object.defineProperty(scope, name, { value: entrance, enumerable: false })
  return {
    post: message => binding(codec.encode(message)),
    hand: value => {
      entrance.handed = value
    },
    onMessage: next => {
      listener = next
    },
  }
}
