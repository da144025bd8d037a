/*
 * Runs `fetchBinary` over a fake Electron request and fake timers, to check that the limit of
 * silence counts from the last arrival and not from the start.
 */
import { EventEmitter } from 'node:events'
import { PassThrough } from 'node:stream'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fetchBinary } from './fetch-binary'

const net = vi.hoisted(() => ({ request: vi.fn() }))
vi.mock('electron', () => ({ net }))

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

it('takes its time as long as something arrives, and gives up when nothing does', async () => {
  const response = Object.assign(new PassThrough(), { statusCode: 200, headers: {} })
  const abort = vi.fn(() => response.destroy())
  const request = Object.assign(new EventEmitter(), { end() {}, abort })
  net.request.mockReturnValue(request)
  const fetching = expect(fetchBinary('https://localhost/file')).rejects.toThrow('fallen silent')
  request.emit('response', response)
  // Five gaps of 20 s make 100 s in all, well over the 30 s limit, but each piece starts the count
  // anew.
  for (let piece = 0; piece < 5; piece++) {
    await vi.advanceTimersByTimeAsync(20_000)
    response.write('piece')
  }
  await vi.advanceTimersByTimeAsync(29_000)
  expect(abort).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  await fetching
})
