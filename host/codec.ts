/**
 * Messages between the shell and its pages travel as JSON. What else the application sends is wrapped
 * as {"$": kind, "value": …}. Both sides use this code, each with its own Base64 functions.
 */
export interface Base64 {
  encode(bytes: Uint8Array): string
  decode(text: string): Uint8Array<ArrayBuffer>
}

interface Wrapped {
  $: string
  value?: unknown
}

const wrap = ($: string, value?: unknown): Wrapped => ({ $, value })

const notOffered = (kind: string) =>
  new Error(`not offered by the host layer: ${kind} in a message`)

export function createCodec(base64: Base64) {
  function pack(value: unknown): unknown {
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return value
      case 'number':
        // JSON would turn NaN and the infinities into null; NaN travels as
        // {"$":"number","value":"NaN"}.
        return Number.isFinite(value) ? value : wrap('number', String(value))
      case 'undefined':
        return wrap('undefined')
      case 'bigint':
        throw notOffered('bigint')
      case 'object':
        return value === null ? null : packObject(value)
      default:
        throw new Error('An object could not be cloned.')
    }
  }

  function packObject(value: object): unknown {
    if (Array.isArray(value)) return value.map(pack)
    if (value instanceof Uint8Array) return wrap('bytes', base64.encode(value))
    const prototype = Object.getPrototypeOf(value)
    // Class instances such as Date are refused, since JSON would lose their type; arrays and bytes
    // have been dealt with above, and objects without a prototype pass.
    if (prototype && prototype !== Object.prototype) throw notOffered(prototype.constructor.name)
    const record: Record<string, unknown> = {}
    for (const [key, item] of Object.entries(value)) record[key] = pack(item)
    // A record with a key $ of its own would be taken for a wrapper, so {"$":1} travels as
    // {"$":"record","value":[["$",1]]}.
    return '$' in record ? wrap('record', Object.entries(record)) : record
  }

  function unpack(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) return value.map(unpack)
    if ('$' in value) return unwrap(value as Wrapped)
    const record = value as Record<string, unknown>
    // Changes the object in place, which works because decode has just parsed it and nobody else
    // holds it.
    for (const key of Object.keys(record)) record[key] = unpack(record[key])
    return record
  }

  function unwrap({ $, value }: Wrapped): unknown {
    switch ($) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(value)
      case 'record':
        // The entries are ordinary arrays, so their values are unpacked like the rest, and a key $
        // comes back as plain data.
        return Object.fromEntries(unpack(value) as [string, unknown][])
      default:
        // What is left is bytes, the one other kind that pack writes; a new kind needs a case of
        // its own above.
        return base64.decode(value as string)
    }
  }

  return {
    encode: (message: unknown) => JSON.stringify(pack(message)),
    decode: (text: string) => unpack(JSON.parse(text)),
  }
}
