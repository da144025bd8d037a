// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { docTransProgress, docTransSubmit } from '../../foundation/api/documents'
import { deleteRecordApi, fetchRecordDetail, fetchRecordList } from '../../foundation/api/records'
import { TransferError } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { AccountType, useUserStore } from '../../foundation/user-store'
import { type DocTransRecord, useDocTransRecordStore } from './doc-record-store'

vi.mock('../../foundation/toast', () => ({ toast: { error: vi.fn(), success: vi.fn() } }))
vi.mock(import('../../foundation/api/documents'), async load => ({
  ...(await load()),
  docTransProgress: vi.fn(),
  docTransSubmit: vi.fn(),
}))
vi.mock(import('../../foundation/api/records'), async load => ({
  ...(await load()),
  deleteRecordApi: vi.fn(),
  fetchRecordDetail: vi.fn(),
  fetchRecordList: vi.fn(),
}))

const reply = (data: unknown, code = '000000') => ({ code, desc: '', data }) as never

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().isLoggedIn = true
  vi.mocked(docTransProgress).mockReset()
  vi.mocked(fetchRecordList).mockReset()
  vi.mocked(fetchRecordList).mockResolvedValue(reply([{ recordId: 'a', transStatus: 'failed' }]))
})

it('shows the records of the account that is chosen after the sign-in', async () => {
  const store = useDocTransRecordStore()
  await store.initRecords()
  useUserStore().switchAccountType(AccountType.ENTERPRISE_USER)
  await vi.waitFor(() => expect(fetchRecordList).toHaveBeenCalledTimes(2))
  store.stopPolling()
})

it('follows nothing again when a record is deleted after its page has closed', async () => {
  const store = useDocTransRecordStore()
  await store.initRecords()
  let deleted = (_: never) => {}
  vi.mocked(deleteRecordApi).mockReturnValue(new Promise(resolve => (deleted = resolve)))
  const deleting = store.deleteTransRecord('a')
  store.stopPolling()
  deleted(reply(null))
  await deleting
  expect(fetchRecordList).toHaveBeenCalledTimes(1)
})

it('does not load the list again and again when the service has lost a document', async () => {
  vi.mocked(docTransProgress).mockResolvedValue(reply(undefined, '408011'))
  const store = useDocTransRecordStore()
  await store.initRecords()
  await new Promise(resolve => setTimeout(resolve))
  expect(fetchRecordList).toHaveBeenCalledTimes(1)
  store.stopPolling()
})

it('keeps showing how far a document is while the list is loaded again', async () => {
  const running = reply([{ recordId: 'a', transStatus: 'running' }])
  vi.mocked(fetchRecordList).mockResolvedValue(running)
  vi.mocked(docTransProgress).mockResolvedValueOnce(
    reply({ a: { status: 'running', progress: '45' } }),
  )
  const store = useDocTransRecordStore()
  await store.initRecords()

  vi.mocked(docTransProgress).mockReturnValue(new Promise(() => {}))
  void store.initRecords()
  await vi.waitFor(() => expect(docTransProgress).toHaveBeenCalledTimes(2))
  expect(store.recordList[0]?.progress).toBe(45)
  store.stopPolling()
})

it.each([
  ['deletion', deleteRecordApi, store => store.deleteTransRecord('a')],
  ['second try', docTransSubmit, store => store.retry({ recordId: 'a' } as DocTransRecord)],
  ['download', fetchRecordDetail, store => store.getRecordDetail('a')],
] as [string, () => unknown, (store: ReturnType<typeof useDocTransRecordStore>) => unknown][])(
  'tells the next user nothing of a %s whose end comes too late',
  async (_, request, ask) => {
    vi.mocked(request).mockRejectedValue(new TransferError('canceled', ''))
    vi.mocked(toast.error).mockClear()
    await ask(useDocTransRecordStore())
    expect(toast.error).not.toHaveBeenCalled()
  },
)
