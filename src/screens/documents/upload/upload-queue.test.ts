// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { useUserStore } from '../../foundation/user-store'
import { toPickedFile } from './picked-file'
import { useUploadQueue } from './upload-queue'

vi.mock('../../foundation/toast', () => ({ toast: { warning: vi.fn() } }))

/** The requests under way, each to be ended by the test. */
let requests: { name: string; signal: AbortSignal; end: () => void }[]

function begin(names: string[]) {
  const queue = useUploadQueue({
    MAX_FILES: 5,
    MAX_SIZE_MB: 1,
    MAX_CONCURRENT: 2,
    isAllowed: () => true,
    refusals: [['count', () => ({ type: 'warning', message: 'full' })]],
    send({ name }) {
      const abortController = new AbortController()
      const promise = new Promise<{ code: string; desc: string; data: string }>(resolve => {
        const reply = { code: '000000', desc: '', data: name }
        requests.push({ name, signal: abortController.signal, end: () => resolve(reply) })
      })
      return { promise, abortController }
    },
    read: recordId => ({ recordId, page: 2 }),
  })
  for (const name of names) queue.beforeUpload(toPickedFile(new File([], name)))
  return queue
}

const settled = () => new Promise(resolve => setTimeout(resolve))
const sent = () => requests.map(({ name }) => name)

beforeEach(() => {
  requests = []
  setActivePinia(createPinia())
  useUserStore().isLoggedIn = true
})

it('gives the place of a removed upload to the next file once its request has ended', async () => {
  const queue = begin(['a', 'b', 'c', 'd', 'e', 'f'])
  expect(queue.state.fileList).toHaveLength(5)
  expect(sent()).toEqual(['a', 'b'])

  const [removed] = queue.state.fileList
  queue.removeUploadFile(removed!)
  expect(requests[0]?.signal.aborted).toBe(true)
  expect(sent()).toEqual(['a', 'b'])

  // The reply was on its way already: nothing of it may come back.
  requests[0]?.end()
  await settled()
  expect(sent()).toEqual(['a', 'b', 'c'])
  expect(queue.state.fileStatus[removed!.uid]).toBeUndefined()
  expect(queue.selectedPages.value).toBe(0)
})

it('ends every upload with the login', async () => {
  const queue = begin(['a', 'b', 'c'])
  useUserStore().isLoggedIn = false
  await nextTick()
  expect(queue.state.fileList).toEqual([])
  expect(requests.map(({ signal }) => signal.aborted)).toEqual([true, true])
  for (const { end } of requests) end()
  await settled()
  expect(sent()).toEqual(['a', 'b'])
})
