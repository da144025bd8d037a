/** The kinds of operation that the contract is written in. Each message carries one value. */

declare const types: unique symbol

interface Typed<T> {
  /** Holds types for the compiler only. */
  readonly [types]?: T
}

interface Options {
  /** Only the main window's page may call it. */
  from?: 'main'
}

type Pack = (...args: never[]) => unknown

/** A message without an answer. */
export interface Send<Args extends unknown[], Value>
  extends Typed<{ args: Args; value: Value }>,
    Options {
  readonly kind: 'send'
  readonly pack?: Pack
}

/** A message whose answer the page awaits. */
export interface Request<Args extends unknown[], Value, Answer>
  extends Typed<{ args: Args; value: Value; answer: Answer }>,
    Options {
  readonly kind: 'request'
  readonly pack?: Pack
}

export type CommandResult<Value> =
  { ok: true; value: Value } | { ok: false; error: { message: string } }

/** A request that is answered with a result record; the page gets its value, or its error raised. */
export interface Command<Args extends unknown[], Value, Answer>
  extends Typed<{ args: Args; value: Value; answer: Answer }>,
    Options {
  readonly kind: 'command'
  readonly pack?: Pack
}

/** What the shell tells a window; subscribing gives the function that ends the subscription. */
export interface Event<Payload> extends Typed<{ payload: Payload }> {
  readonly kind: 'event'
}

/** An event that the shell sends only to the windows that listen; it is told when that changes. */
export interface Feed<Payload> extends Typed<{ payload: Payload }>, Options {
  readonly kind: 'feed'
}

/** A request that nothing in the shell serves: it always fails. */
export interface Unserved<Args extends unknown[]> extends Typed<{ args: Args }> {
  readonly kind: 'unserved'
}

/** Known inside the window, without a message. */
export interface Local<Value> extends Typed<{ value: Value }> {
  readonly kind: 'local'
}

export type Operation =
  | Send<unknown[], unknown>
  | Request<unknown[], unknown, unknown>
  | Command<unknown[], unknown, unknown>
  | Event<unknown>
  | Feed<unknown>
  | Unserved<unknown[]>
  | Local<unknown>

export interface Operations {
  readonly [name: string]: Operation | Operations
}

export const isOperation = (entry: Operation | Operations): entry is Operation =>
  typeof entry.kind === 'string'

type Call = (value: never) => unknown
type First<Args extends unknown[]> = Args extends [] ? undefined : Args[0]

export const send = <Args extends [value?: unknown] = []>(
  options?: Options,
): Send<Args, First<Args>> => ({ kind: 'send', ...options })

export const request = <F extends Call>(
  options?: Options,
): Request<Parameters<F>, First<Parameters<F>>, ReturnType<F>> => ({ kind: 'request', ...options })

export const command = <F extends Call>(): Command<
  Parameters<F>,
  First<Parameters<F>>,
  ReturnType<F>
> => ({ kind: 'command' })

export const event = <Payload = undefined>(): Event<Payload> => ({ kind: 'event' })
export const feed = <Payload = undefined>(options?: Options): Feed<Payload> => ({
  kind: 'feed',
  ...options,
})
export const unserved = <Args extends unknown[] = []>(): Unserved<Args> => ({ kind: 'unserved' })
export const local = <Value>(): Local<Value> => ({ kind: 'local' })

/** Lets the page pass several arguments, which travel as one record. */
export function packed<Args extends unknown[], Value, Answer>(
  operation: Request<[Value], Value, Answer>,
  pack: (...args: Args) => NoInfer<Value>,
): Request<Args, Value, Answer>
export function packed<Args extends unknown[], Value>(
  operation: Send<[Value], Value>,
  pack: (...args: Args) => NoInfer<Value>,
): Send<Args, Value>
export function packed(operation: { kind: string }, pack: Pack) {
  return { ...operation, pack } as never
}

/** What an operation is to a page. */
type PageSide<O> =
  O extends Send<infer Args, unknown>
    ? (...args: Args) => void
    : O extends Request<infer Args, unknown, infer Answer>
      ? (...args: Args) => Promise<Awaited<Answer>>
      : O extends Command<infer Args, unknown, infer Answer>
        ? (...args: Args) => Promise<Awaited<Answer>>
        : O extends Event<infer Payload> | Feed<infer Payload>
          ? (listener: (payload: Payload) => void) => () => void
          : O extends Unserved<infer Args>
            ? (...args: Args) => Promise<never>
            : O extends Local<infer Value>
              ? Value
              : { readonly [Name in keyof O]: PageSide<O[Name]> }

export type Bridge<Contract> = { readonly [Name in keyof Contract]: PageSide<Contract[Name]> }

/** What the shell answers a request with; an error crosses as its message. */
export type Reply = { value: unknown } | { failure: string }

/** The events of a contract, or only those of one kind, as pairs of path and payload. */
export type EventsOf<
  Contract,
  Prefix extends string = '',
  Kind extends 'event' | 'feed' = 'event' | 'feed',
> = {
  [Name in keyof Contract & string]: Contract[Name] extends (Event<infer P> | Feed<infer P>) & {
    kind: Kind
  }
    ? [name: `${Prefix}${Name}`, payload: P]
    : Contract[Name] extends Operation
      ? never
      : EventsOf<Contract[Name], `${Prefix}${Name}.`, Kind>
}[keyof Contract & string]
