/** Runs the commands to the earbuds one at a time: those that control them before the sound to be played. */

import { createHeadsetError, serializeHeadsetError } from '@/common/headset-error'
import type { BluetoothManagerError } from '../../bridge/contract'
import { Listeners } from '../../listeners'

export type HeadsetCommandPriority = 'control' | 'feed'

interface CommandFacts {
  operation: string
  priority: HeadsetCommandPriority
  queueWaitMs: number
  /** What was asked for, where that matters to whoever reads the log. */
  request?: Record<string, unknown>
}

export type HeadsetCommandDiagnostic = CommandFacts &
  (
    | { phase: 'started' }
    | { phase: 'succeeded'; executionMs: number }
    | { phase: 'failed'; executionMs: number; error: BluetoothManagerError }
  )

export interface CommandOptions<Result> {
  priority?: HeadsetCommandPriority
  request?: Record<string, unknown>
  /** After these milliseconds the command has failed, and the next one runs. */
  limit?: number
  onFailure?: () => void
  /** Hears of a result that came after the limit. */
  onLate?: (result: Result) => void
}

/** The earbuds answer within a second; a connection may take them many. */
export const COMMAND_LIMIT = 5000

type QueuedCommand = () => Promise<void>

export class HeadsetCommandQueue {
  readonly diagnostics = new Listeners<HeadsetCommandDiagnostic>(
    '[HeadsetService] diagnostic listener failed:',
  )
  private readonly lanes = { control: [] as QueuedCommand[], feed: [] as QueuedCommand[] }
  private isRunning = false

  enqueue<Result>(
    operation: string,
    command: () => Result | Promise<Result>,
    options: CommandOptions<Result> = {},
  ) {
    const queuedAt = performance.now()
    return new Promise<Result>((resolve, reject) => {
      this.lanes[options.priority ?? 'control'].push(() =>
        this.execute(operation, command, options, queuedAt).then(resolve, reject),
      )
      this.drain()
    })
  }

  private async drain() {
    if (this.isRunning) return
    const next = this.lanes.control.shift() ?? this.lanes.feed.shift()
    if (!next) return
    this.isRunning = true
    await next()
    this.isRunning = false
    this.drain()
  }

  private async execute<Result>(
    operation: string,
    command: () => Result | Promise<Result>,
    options: CommandOptions<Result>,
    queuedAt: number,
  ) {
    const { priority = 'control', request } = options
    const startedAt = performance.now()
    const facts = {
      operation,
      priority,
      queueWaitMs: Math.round(startedAt - queuedAt),
      ...(request && { request }),
    }
    const executionMs = () => Math.round(performance.now() - startedAt)

    // Sound is fed many times a second, so only its failures are worth a word.
    const isNoted = priority === 'control'
    if (isNoted) this.diagnostics.tell({ ...facts, phase: 'started' })
    try {
      const result = await withinLimit(operation, command, options)
      if (isNoted)
        this.diagnostics.tell({ ...facts, phase: 'succeeded', executionMs: executionMs() })
      return result
    } catch (error) {
      this.diagnostics.tell({
        ...facts,
        phase: 'failed',
        executionMs: executionMs(),
        error: serializeHeadsetError(error, operation),
      })
      options.onFailure?.()
      console.warn(`[HeadsetService] ${operation} failed:`, error)
      throw error
    }
  }
}

/** Earbuds that never answer would hold up everything else for good. */
export function withinLimit<Result>(
  operation: string,
  command: () => Result | Promise<Result>,
  { limit = COMMAND_LIMIT, onLate }: Pick<CommandOptions<Result>, 'limit' | 'onLate'> = {},
) {
  return new Promise<Result>((resolve, reject) => {
    let isLate = false
    const timer = setTimeout(() => {
      isLate = true
      const message = `The headset did not answer within ${limit} ms`
      reject(createHeadsetError('timeout', message, operation, true))
    }, limit)
    Promise.resolve()
      .then(command)
      .then(result => (isLate ? onLate?.(result) : resolve(result)), reject)
      .finally(() => clearTimeout(timer))
  })
}
