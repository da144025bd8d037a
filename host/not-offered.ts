import { EventEmitter } from 'node:events'

function refuse(name: string): never {
  throw new Error(`not offered by the host layer: ${name}`)
}

/** Names that languages and tools ask of every object. */
const askedOfAll = new Set([
  'then',
  'toJSON',
  'inspect',
  'default',
  '__esModule',
  'domain',
  'nodeType',
])

/** An object that names what is missing instead of answering undefined; made to be a prototype. */
function missing(owner: string, parent: object = Object.prototype) {
  return new Proxy(parent, {
    get(target, name, receiver) {
      if (typeof name === 'symbol' || name in target || askedOfAll.has(name)) {
        return Reflect.get(target, name, receiver)
      }
      return refuse(owner ? `${owner}.${name}` : name)
    },
  })
}

/** Gives an object the honest end of its prototype chain. */
export function offered<T extends object>(owner: string, object: T): T {
  return Object.setPrototypeOf(object, missing(owner))
}

/** The emitter that a class of the layer extends, so that its instances name what they lack. */
export function emitterOf(owner: string): typeof EventEmitter {
  class Emitter extends EventEmitter {}
  Object.setPrototypeOf(Emitter.prototype, missing(owner, EventEmitter.prototype))
  return Emitter as unknown as typeof EventEmitter
}
