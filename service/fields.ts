import { INVALID, Refusal } from './reply'

/** Readers of a request's parameters; each refuses what is missing or of the wrong kind. */
export type Fields = Record<string, unknown>

const missing = '010001'

/** What a JSON text holds; nothing when it is none. */
export function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

export function record(fields: Fields, name: string) {
  const value = required(fields, name)
  if (!isRecord(value)) throw new Refusal(INVALID, `${name} must be a record`)
  return value
}

/** A text that may be empty. */
export function text(fields: Fields, name: string) {
  const value = required(fields, name)
  if (typeof value !== 'string') throw new Refusal(INVALID, `${name} must be a text`)
  return value
}

export function filledText(fields: Fields, name: string) {
  const value = text(fields, name)
  if (!value) throw new Refusal('010002', `${name} must not be empty`)
  return value
}

export function optionalText(fields: Fields, name: string) {
  return fields[name] === undefined ? undefined : text(fields, name)
}

export function number(fields: Fields, name: string) {
  const value = required(fields, name)
  if (typeof value !== 'number') throw new Refusal(INVALID, `${name} must be a number`)
  return value
}

export function boolean(fields: Fields, name: string) {
  const value = required(fields, name)
  if (typeof value !== 'boolean') throw new Refusal(INVALID, `${name} must be true or false`)
  return value
}

export function list(fields: Fields, name: string): unknown[] {
  const value = required(fields, name)
  if (!Array.isArray(value)) throw new Refusal(INVALID, `${name} must be a list`)
  return value
}

export function texts(fields: Fields, name: string) {
  return list(fields, name).map(value => {
    if (typeof value !== 'string') throw new Refusal(INVALID, `${name} must hold texts`)
    return value
  })
}

export function records(fields: Fields, name: string) {
  return list(fields, name).map(value => {
    if (!isRecord(value)) throw new Refusal(INVALID, `${name} must hold records`)
    return value
  })
}

/** One of the given texts. */
export function choice<T extends string>(fields: Fields, name: string, choices: readonly T[]): T {
  const value = text(fields, name)
  const found = choices.find(one => one === value)
  if (found === undefined)
    throw new Refusal(INVALID, `${name} must be one of ${choices.join(', ')}`)
  return found
}

/** Refuses any other value than the expected ones. */
export function expect(fields: Fields, expected: Fields) {
  for (const [name, value] of Object.entries(expected)) {
    if (fields[name] !== value) throw new Refusal(INVALID, `${name} must be ${value}`)
  }
}

function required(fields: Fields, name: string) {
  const value = fields[name]
  if (value === undefined || value === null) throw new Refusal(missing, `${name} is missing`)
  return value
}
