// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { handleDocFileDownload, handleImageDownload } from './files'
import { toast } from './toast'
import { useUserStore } from './user-store'

vi.mock('./toast', () => ({ toast: { warning: vi.fn(), error: vi.fn() } }))

beforeEach(() => setActivePinia(createPinia()))
afterEach(() => {
  vi.useRealTimers()
  // Gives `fetch` and the anchor's `click` back to the next test.
  vi.restoreAllMocks()
})

// The name comes from the header, or from the address without its query when there is no header. A
// name without an ending gets 'jpg', a semicolon within quotes belongs to the name, and the plain
// `filename` wins over `filename*`.
it.each([
  ['', 'photo_5.png'],
  ['attachment; filename="scan"', 'scan_5.jpg'],
  [`attachment; filename="a;b.png"; filename*=UTF-8''%E5%9B%BE.png`, 'a;b_5.png'],
  ['attachment; filename=plain.png; size=9', 'plain_5.png'],
])('saves a picture that comes with "%s" as %s', async (disposition, name) => {
  // The clock stands at 5, which makes the number in the saved names predictable.
  vi.useFakeTimers({ now: 5 })
  const headers = { 'content-disposition': disposition }
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response('', { headers }))
  const saved: string[] = []
  // A function rather than an arrow, because `this` has to be the clicked anchor, whose `download`
  // holds the name.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
    this: HTMLAnchorElement,
  ) {
    saved.push(this.download)
  })
  await handleImageDownload('https://localhost/pictures/photo.png?key=1')
  expect(saved).toEqual([name])
})

it('saves no picture once another user is signed in', async () => {
  const user = useUserStore()
  user.owner = 'first'
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    // The owner changes while the request is under way, so the picture arrives for somebody who is
    // no longer there.
    user.owner = 'next'
    return new Response('')
  })
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  await handleImageDownload('https://localhost/photo.png')
  expect(click).not.toHaveBeenCalled()
})

it('says so when a picture stops half-way', async () => {
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, options) => {
    // Gives ten bytes and then neither more nor an end; it fails only once the signal is aborted.
    // The 50 ms must therefore cover the reading of the body too, as the response itself arrives
    // at once.
    const body = new ReadableStream({
      start(controller) {
        controller.enqueue(new Uint8Array(10))
        options!.signal!.onabort = () => controller.error(new Error('aborted'))
      },
    })
    return new Response(body)
  })
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  await handleImageDownload('https://localhost/photo.png', '', { timeout: 50 })
  expect(click).not.toHaveBeenCalled()
  expect(toast.error).toHaveBeenCalledOnce()
})

it('downloads nothing from an empty address, which would lead to the page itself', async () => {
  // A click on the anchor is what begins a download, so its absence shows that nothing was
  // started.
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  await handleDocFileDownload('')
  expect(click).not.toHaveBeenCalled()
})
