// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { docTransProgress, docTransSubmit } from '../../foundation/api/documents'
import { fetchRecordList } from '../../foundation/api/records'
import { AccountType, useUserStore } from '../../foundation/user-store'
import { useDocTransRecordStore } from './doc-record-store'

vi.mock('../../foundation/toast', () => ({ toast: { error: vi.fn() } }))
vi.mock('../../foundation/api/documents')
vi.mock(import('../../foundation/api/records'), async load => ({
  ...(await load()),
  fetchRecordList: vi.fn(),
}))

const reply = (data: unknown, code = '000000') => ({ code, desc: '', data }) as never
const progress = (status: string) => reply({ a: { status, progress: '0' } })

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().isLoggedIn = true
  vi.mocked(fetchRecordList).mockReset()
  vi.mocked(fetchRecordList).mockResolvedValue(reply([{ recordId: 'a', transStatus: 'failed' }]))
})

it('believes no news of the attempt before once a document is translated again', async () => {
  const store = useDocTransRecordStore()
  let tell = (_: never) => {}
  vi.mocked(docTransProgress).mockReturnValue(new Promise(resolve => (tell = resolve)))
  const loaded = store.initRecords()
  await vi.waitFor(() => expect(store.recordList).toHaveLength(1))

  vi.mocked(docTransSubmit).mockResolvedValue(reply([]))
  await store.retry(store.recordList[0]!)
  tell(progress('failed'))
  await loaded
  expect(store.recordList[0]?.transStatus).toBe('running')
  store.stopPolling()
})

it('shows the records of the account that is chosen after the sign-in', async () => {
  useDocTransRecordStore()
  useUserStore().switchAccountType(AccountType.ENTERPRISE_USER)
  await vi.waitFor(() => expect(fetchRecordList).toHaveBeenCalledTimes(1))
})

it('does not load the list again and again when the service has lost a document', async () => {
  vi.mocked(docTransProgress).mockResolvedValue(reply(undefined, '408011'))
  const store = useDocTransRecordStore()
  await store.initRecords()
  await new Promise(resolve => setTimeout(resolve))
  expect(fetchRecordList).toHaveBeenCalledTimes(1)
  store.stopPolling()
})
