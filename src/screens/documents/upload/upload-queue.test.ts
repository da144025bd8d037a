// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import type { ApiReply } from '../../foundation/request'
import { AccountType, useUserStore } from '../../foundation/user-store'
import { toPickedFile } from './picked-file'
import { useUploadQueue } from './upload-queue'

// Only `warning` is needed, because the queue under test has the count limit alone, and that one
// is told as a warning.
vi.mock('../../foundation/toast', () => ({ toast: { warning: vi.fn() } }))

/** The requests under way, each to be ended by the test. */
let requests: { name: string; signal: AbortSignal; end: (code?: string) => void }[]

/**
 * Returns undefined, which the queue takes as leave to keep a refused file on its list as failed.
 */
const onRefused = vi.fn()

async function begin(names: string[]) {
  const queue = useUploadQueue({
    MAX_FILES: 5,
    MAX_SIZE_MB: 1,
    MAX_CONCURRENT: 2,
    isAllowed: () => true,
    timeout: 1000,
    refusals: [['count', 'docTranslate.uploadCountLimit']],
    onRefused,
    // Stands in for the network: a request stays open until the test calls its `end`. Aborting
    // sets the signal but does not settle the promise, so an aborted upload keeps its place among
    // the two until it is ended.
    send(form) {
      const { name } = form.get('file') as File
      const abortController = new AbortController()
      const promise = new Promise<ApiReply<{ pageCount: number }>>(resolve => {
        const end = (code = '000000') => resolve({ code, desc: '', data: { pageCount: 2 } })
        requests.push({ name, signal: abortController.signal, end })
      })
      return { promise, abortController }
    },
  })
  // No await between the files, so they reach the queue as one burst and the sixth already meets a
  // full list.
  for (const name of names) queue.beforeUpload(toPickedFile(new File([], name)))
  await settled()
  return queue
}

/**
 * A timer fires only after the promise callbacks queued so far have run, which gives the queue
 * time to take its next file before the test looks.
 */
const settled = () => new Promise(resolve => setTimeout(resolve))
const sent = () => requests.map(({ name }) => name)

beforeEach(() => {
  requests = []
  setActivePinia(createPinia())
  useUserStore().$patch({ isLoggedIn: true, owner: 'me' })
})

// Of six files, `f` breaks the limit of five, and `a` and `b` fill both places. Removing `a`
// aborts it, but the count of running uploads drops only when its promise settles, so `c` has to
// wait for that.
it('gives the place of a removed upload to the next file once its request has ended', async () => {
  const queue = await begin(['a', 'b', 'c', 'd', 'e', 'f'])
  expect(queue.fileList.value).toHaveLength(5)
  expect(sent()).toEqual(['a', 'b'])

  const [removed] = queue.fileList.value
  queue.removeUploadFile(removed!)
  expect(requests[0]?.signal.aborted).toBe(true)
  expect(sent()).toEqual(['a', 'b'])

  // The reply was on its way already: nothing of it may come back.
  requests[0]?.end()
  await settled()
  expect(sent()).toEqual(['a', 'b', 'c'])
  // The late success finds no status under this `uid` and writes none; without a status the file
  // cannot be checked either, so its two pages are not counted.
  expect(queue.fileStatus.value[removed!.uid]).toBeUndefined()
  expect(queue.selectedPages.value).toBe(0)
})

it('begins no upload any more, and tells of no refusal, once its page has gone', async () => {
  const scope = effectScope()
  // `begin` creates the queue before its first await, while the scope is still active; that is how
  // the queue's clean-up comes to belong to this scope.
  await scope.run(() => begin(['a', 'b', 'c']))
  scope.stop()
  // Stopping the scope has emptied the statuses, so each failure returns before `onRefused` is
  // asked, and the emptied queue has no `c` to go on with.
  for (const { end } of requests) end('400010')
  await settled()
  expect(sent()).toEqual(['a', 'b'])
  expect(onRefused).not.toHaveBeenCalled()
})

it('ends every upload with the login', async () => {
  const queue = await begin(['a', 'b', 'c'])
  useUserStore().$patch({ isLoggedIn: false, owner: '' })
  await nextTick()
  expect(queue.fileList.value).toEqual([])
  expect(requests.map(({ signal }) => signal.aborted)).toEqual([true, true])
  for (const { end } of requests) end()
  await settled()
  expect(sent()).toEqual(['a', 'b'])
})

it.each([AccountType.PERSONAL, AccountType.ENTERPRISE_USER])(
  'keeps files whose upload failed with the login for its return with the account %s',
  async type => {
    const user = useUserStore()
    const queue = await begin(['a', 'b', 'c', 'd'])
    user.isLoggedIn = false
    // The numbers are places in `requests`, which grows on the way: ending `a` sends `c`, ending
    // `b` sends `d`, and only then is place 2, `c`, ended. `d` stays under way.
    for (const place of [0, 1, 2]) {
      requests[place]?.end('100001')
      await settled()
    }
    expect(sent()).toEqual(['a', 'b', 'c', 'd'])
    // A failed upload has dropped its note of the account, so the watcher that removes files of
    // another account finds nothing to compare and leaves it listed.
    user.switchAccountType(type)
    user.isLoggedIn = true
    await nextTick()
    expect(queue.fileList.value.map(({ name }) => name)).toEqual(['a', 'b', 'c', 'd'])
  },
)
