import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fetchBinary } from './fetch-binary'

class Request extends EventEmitter {
  end() {}
  abort() {
    this.emit('abort')
  }
}

const requests = vi.hoisted(() => [] as Request[])
vi.mock('electron', () => ({
  net: {
    request() {
      const request = new Request()
      requests.push(request)
      return request
    },
  },
}))

beforeEach(() => {
  vi.useFakeTimers()
  requests.length = 0
})
afterEach(() => {
  vi.useRealTimers()
})

it('takes its time as long as something arrives, and gives up when nothing does', async () => {
  const fetching = expect(fetchBinary('https://localhost/file')).rejects.toThrow('fallen silent')
  const response = Object.assign(new EventEmitter(), { statusCode: 200 })
  requests[0]?.emit('response', response)
  for (let piece = 0; piece < 5; piece++) {
    await vi.advanceTimersByTimeAsync(20_000)
    response.emit('data', Buffer.from('piece'))
  }
  const aborted = vi.fn()
  requests[0]?.on('abort', aborted)
  await vi.advanceTimersByTimeAsync(29_000)
  expect(aborted).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  await fetching
})
