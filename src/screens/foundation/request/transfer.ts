/**
 * Wraps one XMLHttpRequest in a promise. Success gives the status, the text and the request object
 * itself; a transfer that fails, takes too long or is cancelled rejects with a TransferError,
 * whose reason tells callers which it was. Cancelling goes from the signal to the transfer's
 * abort, whose event then rejects the promise.
 */
export type TransferConstructor = new () => XMLHttpRequest

export interface TransferOptions {
  method: string
  url: string
  headers: Record<string, string>
  body?: string | FormData | Blob
  /** Milliseconds for the whole transfer. */
  timeout: number
  signal?: AbortSignal
  /** Receives the fraction of the body that has been sent, 0 to 1. */
  onUploadProgress?: (progress: number) => void
  Transfer?: TransferConstructor
}

/**
 * transferText never gives 'reply' itself: the client raises it for a text that doesn't parse to
 * an object.
 */
export type TransferFailure = 'network' | 'timeout' | 'canceled' | 'status' | 'reply'

/** A request that brought no usable reply. */
export class TransferError extends Error {
  override name = 'TransferError'

  constructor(
    readonly reason: TransferFailure,
    message: string,
    /** The HTTP status, 0 when no reply came. */
    readonly status = 0,
    readonly event?: ProgressEvent,
    readonly transfer?: XMLHttpRequest,
  ) {
    super(message)
  }
}

export const isCanceled = (error: unknown) =>
  error instanceof TransferError && error.reason === 'canceled'

export interface Transferred {
  status: number
  text: string
  transfer: XMLHttpRequest
}

/** Sends one HTTP request; completes with the reply's text when its status tells success. */
export function transferText(options: TransferOptions) {
  const { signal, onUploadProgress, Transfer = XMLHttpRequest } = options
  return new Promise<Transferred>((resolve, reject) => {
    const canceled = () => reject(new TransferError('canceled', 'canceled'))
    // A signal that has already aborted fires no further event, so the listener added below would
    // never run and the request would be sent.
    if (signal?.aborted) return canceled()

    const transfer = new Transfer()
    const fail = (reason: TransferFailure, message: string) => (event: ProgressEvent) =>
      reject(new TransferError(reason, message, transfer.status, event, transfer))
    const abort = () => transfer.abort()

    // Headers can be set only after open and before send.
    transfer.open(options.method.toUpperCase(), options.url)
    transfer.timeout = options.timeout
    transfer.responseType = 'text'
    for (const [name, value] of Object.entries(options.headers)) {
      transfer.setRequestHeader(name, value)
    }
    if (onUploadProgress) {
      transfer.upload.onprogress = event => {
        // 512 of 2048 bytes gives 0.25. A total of 0 is passed over, as 0 / 0 would report NaN.
        if (event.lengthComputable && event.total > 0) onUploadProgress(event.loaded / event.total)
      }
    }
    transfer.onload = event => {
      const { status, responseText: text } = transfer
      if ((status >= 200 && status < 300) || status === 304) resolve({ status, text, transfer })
      else fail('status', `Request failed with status code ${status}`)(event)
    }
    transfer.onerror = fail('network', 'Network Error')
    transfer.ontimeout = fail('timeout', `timeout of ${options.timeout}ms exceeded`)
    transfer.onabort = canceled
    // Follows load, error, timeout and abort alike, so a signal that outlives the request keeps no
    // listener of a finished one.
    transfer.onloadend = () => signal?.removeEventListener('abort', abort)
    signal?.addEventListener('abort', abort)
    transfer.send(options.body)
  })
}
