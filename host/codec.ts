/**
 * Messages between the shell and its pages travel as JSON. What JSON can't hold is wrapped as
 * {"$": kind, "value": …}. Both sides use this code, each with its own Base64 functions.
 */
export interface Base64 {
  encode(bytes: Uint8Array): string
  decode(text: string): Uint8Array<ArrayBuffer>
}

interface Wrapped {
  $: string
  value?: unknown
}

const views = {
  Int8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
}

const wrap = ($: string, value?: unknown): Wrapped => ({ $, value })

export function createCodec(base64: Base64) {
  function pack(value: unknown): unknown {
    switch (typeof value) {
      case 'string':
      case 'boolean':
        return value
      case 'number':
        return Number.isFinite(value) ? value : wrap('number', String(value))
      case 'undefined':
        return wrap('undefined')
      case 'bigint':
        return wrap('bigint', String(value))
      case 'object':
        return value === null ? null : packObject(value)
      default:
        throw new Error('An object could not be cloned.')
    }
  }

  function packObject(value: object): unknown {
    if (Array.isArray(value)) return value.map(pack)
    if (ArrayBuffer.isView(value)) {
      const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
      const kind = value.constructor.name
      return wrap(kind in views ? kind : 'Uint8Array', base64.encode(bytes))
    }
    if (value instanceof ArrayBuffer) {
      return wrap('ArrayBuffer', base64.encode(new Uint8Array(value)))
    }
    if (value instanceof Date) return wrap('Date', value.getTime())
    if (value instanceof Map) return wrap('Map', pack([...value]))
    if (value instanceof Set) return wrap('Set', pack([...value]))
    if (value instanceof Error) {
      return wrap('Error', { name: value.name, message: value.message, stack: value.stack })
    }
    const record: Record<string, unknown> = {}
    for (const [key, item] of Object.entries(value)) record[key] = pack(item)
    return '$' in record ? wrap('record', Object.entries(record)) : record
  }

  function unpack(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) return value.map(unpack)
    if ('$' in value) return unwrap(value as Wrapped)
    const record = value as Record<string, unknown>
    for (const key of Object.keys(record)) record[key] = unpack(record[key])
    return record
  }

  function unwrap({ $, value }: Wrapped): unknown {
    switch ($) {
      case 'undefined':
        return undefined
      case 'number':
        return Number(value)
      case 'bigint':
        return BigInt(value as string)
      case 'Date':
        return new Date(value as number)
      case 'Map':
        return new Map(unpack(value) as [unknown, unknown][])
      case 'Set':
        return new Set(unpack(value) as unknown[])
      case 'record':
        return Object.fromEntries(unpack(value) as [string, unknown][])
      case 'Error': {
        const { name, message, stack } = value as Error
        return Object.assign(new Error(message), { name, stack })
      }
    }
    const bytes = base64.decode(value as string)
    if ($ === 'ArrayBuffer') return bytes.buffer
    const View = views[$ as keyof typeof views]
    return View ? new View(bytes.buffer) : bytes
  }

  return {
    encode: (message: unknown) => JSON.stringify(pack(message)),
    decode: (text: string) => unpack(JSON.parse(text)),
  }
}
