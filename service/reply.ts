/** What the business API and the account service answer. Lists add `total`, `pageSize`, `pageNumber`. */
export interface ApiReply {
  code: string
  desc: string
  data?: unknown
  [more: string]: unknown
}

export const SUCCESS = '000000'
export const SESSION_EXPIRED = '999997'
/** The request has a wrong form. */
export const INVALID = '010003'
/** What was asked for is gone, or never was there. */
export const GONE = '408011'
/** As often as this may be asked for, it was. */
export const EXHAUSTED = '411001'

export const ok = (data: unknown = null, more: Record<string, unknown> = {}): ApiReply => ({
  code: SUCCESS,
  desc: 'success',
  data,
  ...more,
})

/** Thrown anywhere in a handler: ends the request with this reply code. */
export class Refusal extends Error {
  constructor(
    readonly code: string,
    desc: string,
  ) {
    super(desc)
  }
}

/** Runs a handler's work and turns a refusal into its reply. */
export async function replyOf(work: () => ApiReply | Promise<ApiReply>): Promise<ApiReply> {
  try {
    return await work()
  } catch (error) {
    if (error instanceof Refusal) return { code: error.code, desc: error.message, data: null }
    throw error
  }
}
