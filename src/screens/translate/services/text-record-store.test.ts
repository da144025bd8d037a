// @vitest-environment happy-dom
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import type { TextTranRecord } from '@/shell/bridge/contract'
import type { TextRecordParams } from '../../foundation/api/records'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { readLocalRecords, removeLocalRecords } from './local-records'
import { useTextTranRecordStore } from './text-record-store'

/** The service's records, newest first, and a gate that holds its answers back. */
const cloud = vi.hoisted(() => ({
  records: [] as TextTranRecord[],
  uploads: 0,
  gate: Promise.resolve(),
  refusal: '',
  losesAnswer: false,
  isListDown: false,
}))

vi.mock('../../foundation/toast', () => ({ toast: { error: vi.fn(), success: vi.fn() } }))

vi.mock('../../foundation/api/records', () => {
  const GONE = '408011'
  /** Work that finds nothing to work on gives nothing. */
  const answer = async (work: () => unknown) => {
    // The gate is read when a request arrives, and the work runs after it opens. A request made
    // under a closed gate therefore changes the records at answering time, and a refusal set in
    // the meantime still applies to it.
    await cloud.gate
    const data = cloud.refusal ? undefined : work()
    return data === undefined
      ? { code: cloud.refusal || GONE, desc: '', data: null }
      : { code: '000000', desc: '', data }
  }
  const add = (params: TextRecordParams) => {
    // The id follows from the text, so tests can name it beforehand: 'a' is stored as 'cloud-a'.
    // Two records of the same text share an id, and `find` then gives the newer one.
    const recordId = `cloud-${params.srcText}`
    const record = { ...params, recordId, srcLang: params.srcLang[0], favor: false, favorId: '' }
    cloud.records.unshift(record as TextTranRecord)
    return { recordId }
  }
  const find = (id: string) => cloud.records.find(({ recordId }) => recordId === id)
  return {
    RECORD_GONE: GONE,
    createWebTextTranRecrod: (params: TextRecordParams) => answer(() => add(params)),
    updateWebTextTranRecrod: ({ recordId, ...params }: TextRecordParams & { recordId: string }) =>
      answer(() => {
        const { srcText, targetText } = params
        const record = find(recordId)
        // An unknown id yields undefined, which `answer` turns into the RECORD_GONE code that
        // makes the store create a new record.
        return record && Object.assign(record, { srcText, targetText })
      }),
    batchSyncWebTextTranRecord: (records: TextRecordParams[]) =>
      answer(() => {
        cloud.uploads += 1
        // `add` puts each record in front, so the batch is added from its end: [c, b, a] is added
        // as a, b, c and stands as c, b, a again. The ids come out as a, b, c and are reversed
        // back, so each one matches its place in the request.
        const ids = records.toReversed().map(record => add(record).recordId)
        // Thrown after the records were added: the service has them, but the caller sees a failed
        // request and gets no ids.
        if (cloud.losesAnswer) throw new Error('The connection broke')
        return { recordIds: ids.toReversed() }
      }),
    deleteRecordApi: (_: string, { recordIds }: { recordIds: string[] }) =>
      answer(() => {
        const place = cloud.records.findIndex(({ recordId }) => recordIds.includes(recordId))
        return place < 0 ? undefined : cloud.records.splice(place, 1)
      }),
    // The list is cloned because the other calls change records in place. With shared objects a
    // star set here would show up in the store without a reload.
    fetchRecordList: () =>
      answer(() => (cloud.isListDown ? undefined : structuredClone(cloud.records))),
    createFavorRecord: (_: string, { recordId }: { recordId: string }) =>
      answer(() => {
        const record = find(recordId)
        return record && Object.assign(record, { favor: true, favorId: `favor-${recordId}` })
      }),
    batchDeleteFavorRecord: ({ favorIds }: { favorIds: string[] }) =>
      answer(() => {
        const record = cloud.records.find(({ favorId }) => favorIds.includes(favorId))
        return record && Object.assign(record, { favor: false, favorId: '' })
      }),
  }
})

/**
 * The default translation is not empty, 'a' giving 'a!', because the store takes an empty one as a
 * sign to let go of the current record and saves nothing.
 */
const pair = (srcText: string, targetText = `${srcText}!`): TextRecordParams => ({
  srcLang: ['lang-Auto'],
  recogLangs: ['en-US'],
  targetLang: 'cmn-Hans-CN',
  srcText,
  targetText,
})

/**
 * Waits on a timer instead of on a request, so it also returns while answers are held back. It
 * gives watchers and unawaited reloads time to run.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 5))

/** Keeps the service's answers back until the returned function is called. */
function holdAnswers() {
  let answer = () => {}
  // The executor runs synchronously, so `answer` is already the resolver when it is returned.
  // Requests that arrived earlier wait on the previous gate and are not held by this one.
  cloud.gate = new Promise(resolve => {
    answer = resolve
  })
  return answer
}

async function signIn(name = 'me') {
  const user = useUserStore()
  user.userInfo = { userid: name }
  user.owner = name
  user.session = `session of ${name}`
  user.isLoggedIn = true
  // Lets the watchers see the new account, but does not wait for the upload or the list that they
  // start. Tests that need those finished call `settle` afterwards.
  await nextTick()
}

beforeEach(() => {
  localStorage.clear()
  sessionStorage.clear()
  vi.mocked(toast.error).mockClear()
  // The object is changed in place because the mocked API holds on to it. A fresh gate matters
  // too: one left closed by a test would block the requests of the next.
  Object.assign(cloud, {
    records: [],
    uploads: 0,
    gate: Promise.resolve(),
    refusal: '',
    losesAnswer: false,
    isListDown: false,
  })
  // Runs the work at once without any real locking. The property is configurable so that it can be
  // defined again before the next test.
  Object.defineProperty(navigator, 'locks', {
    configurable: true,
    value: { request: (_: string, work: () => unknown) => work() },
  })
  setActivePinia(createPinia())
})
// Stops the store's watchers and runs its `onScopeDispose` handler, so that a store from one test
// does not react to the uploads of another.
afterEach(() => disposePinia(getActivePinia()!))

it('keeps a signed-out user’s fifteen latest texts, one record for each', async () => {
  const records = useTextTranRecordStore()
  for (let i = 1; i <= 16; i++) {
    records.startNewRecord()
    await records.handleRecord(pair(`text ${i}`))
    // Still the same chapter, so this must update the record made just before. If it added one,
    // the fifteen places would reach back to 'text 9' and not to 'text 2'.
    await records.handleRecord(pair(`text ${i}`, 'again'))
  }
  expect(readLocalRecords()).toHaveLength(15)
  expect(records.recordList[0]).toMatchObject({ srcText: 'text 16', targetText: 'again' })
  expect(records.recordList.at(-1)?.srcText).toBe('text 2')
})

it('uploads the records once at sign-in, with the star and the current record that they had', async () => {
  const records = useTextTranRecordStore()
  for (const text of ['a', 'b', 'c']) {
    records.startNewRecord()
    await records.handleRecord(pair(text))
  }
  // The list is newest first, c, b, a: place 1 is b, and place 2, starred below, is a.
  records.changeCurrentRecordId(records.recordList[1]!.recordId)
  useAuthDialog().open()
  records.saveLoginFavorRecordIndex(2)
  await signIn()
  // A second load beside the one that the store starts itself. Uploads take turns in the queue,
  // and the later one must find nothing left to send.
  void records.initRecords()
  useAuthDialog().triggerLoginSuccess()
  await settle()

  expect(cloud.uploads).toBe(1)
  expect(readLocalRecords()).toEqual([])
  expect(cloud.records.filter(({ favor }) => favor).map(({ srcText }) => srcText)).toEqual(['a'])
  expect(records.currentRecord?.srcText).toBe('b')
  // The current id must have changed to the service's id by now. Otherwise this translation would
  // become a fourth record instead of updating b.
  await records.handleRecord(pair('b', 'better'))
  expect(cloud.records).toHaveLength(3)
})

it('stores a translation that ends while the account is being chosen in the chosen one', async () => {
  const records = useTextTranRecordStore()
  useAuthDialog().open()
  await signIn()
  await records.handleRecord(pair('a'))
  await settle()
  // The user counts as logged in, but the dialog has not reported success, so nothing may have
  // reached the service yet.
  expect(cloud.records).toEqual([])
  useAuthDialog().triggerLoginSuccess()
  await settle()
  expect(cloud.records).toHaveLength(1)
  expect(records.currentRecord?.srcText).toBe('a')
})

it('stars and deletes records whose upload is still on its way', async () => {
  const records = useTextTranRecordStore()
  for (const text of ['a', 'b', 'c']) {
    records.startNewRecord()
    await records.handleRecord(pair(text))
  }
  const [c, b, a] = records.recordList.map(({ recordId }) => recordId) as [string, string, string]
  const answer = holdAnswers()
  await signIn()
  // These are still the ids from before the login. Each change has to wait for the upload to learn
  // the service's id for its record.
  const changes = [records.favorRecord(a), records.deleteRecord(b), records.favorRecord(c)]
  // Stars show at once, while a deletion shows after the service has confirmed it, so b is still
  // in the middle.
  expect(records.recordList.map(({ favor }) => favor)).toEqual([true, false, true])
  answer()
  // The star of c is withdrawn before any held answer has been processed, and still under its old
  // id. The later wish must win.
  await Promise.all([...changes, records.unFavorRecord(c)])
  await settle()
  expect(cloud.uploads).toBe(1)
  const starred = (list: TextTranRecord[]) => list.map(({ srcText, favor }) => [srcText, favor])
  expect(starred(records.recordList)).toEqual(starred(cloud.records))
  expect(Object.fromEntries(starred(cloud.records))).toEqual({ a: true, c: false })
})

it('does not upload again what has arrived although its answer was lost', async () => {
  const records = useTextTranRecordStore()
  await records.handleRecord(pair('a'))
  cloud.losesAnswer = true
  await signIn()
  await settle()
  // Without an answer the upload is unconfirmed, so the local copy stays. The next load has to
  // recognise that 'a' has arrived, or the service would list it twice.
  expect(readLocalRecords()).toHaveLength(1)
  cloud.losesAnswer = false
  await records.initRecords()
  expect(cloud.records.map(({ srcText }) => srcText)).toEqual(['a'])
  expect(readLocalRecords()).toEqual([])
})

it('keeps what was made after an expired login for its user', async () => {
  const records = useTextTranRecordStore()
  await signIn('me')
  // Only the login flag falls and the owner stays 'me', as opposed to the sign-out further down,
  // which empties the owner as well.
  useUserStore().isLoggedIn = false
  await nextTick()
  await records.handleRecord(pair('mine'))
  // Binds the later translation to the present owner. When it ends under the next user,
  // `holdRecord` finds another owner and drops it.
  const late = records.holdRecord()
  await signIn('somebody else')
  await late(pair('mine', 'late'))
  await settle()
  expect([cloud.records, records.recordList]).toEqual([[], []])

  useUserStore().$patch({ isLoggedIn: false, owner: '' })
  await nextTick()
  await signIn('me')
  await settle()
  expect(cloud.records.map(({ srcText }) => srcText)).toEqual(['mine'])
})

it('keeps texts from before a login for its user when their upload fails', async () => {
  const user = useUserStore()
  const records = useTextTranRecordStore()
  await records.handleRecord(pair('mine'))
  cloud.refusal = '999999'
  await signIn('me')
  await settle()
  user.$patch({ isLoggedIn: false, owner: '' })
  await settle()
  expect(records.recordList).toEqual([])

  cloud.refusal = ''
  // Fifteen is as many as the signed-out list keeps. These texts must not push out the one that is
  // waiting for its own user.
  for (let i = 1; i <= 15; i++) {
    records.startNewRecord()
    await records.handleRecord(pair(`text ${i}`))
  }
  await signIn('somebody else')
  await settle()
  expect(cloud.records).toHaveLength(15)
  user.$patch({ isLoggedIn: false, owner: '' })
  await settle()
  // Emptied so that the last expectation sees nothing but what the return of the first user
  // uploads.
  cloud.records = []
  await signIn('me')
  await settle()
  expect(cloud.records.map(({ srcText }) => srcText)).toEqual(['mine'])
})

it("uploads nothing into another user's account after a look for a lost upload", async () => {
  const user = useUserStore()
  const records = useTextTranRecordStore()
  await signIn('me')
  user.isLoggedIn = false
  await nextTick()
  await records.handleRecord(pair('mine'))
  cloud.losesAnswer = true
  await signIn('me')
  await settle()
  user.isLoggedIn = false
  await nextTick()
  // The earlier upload is gone from the service, so a look for it finds nothing and would normally
  // be followed by a new upload.
  Object.assign(cloud, { records: [], losesAnswer: false })
  const answer = holdAnswers()
  await signIn('me')
  // The first login's requests are still held at the gate when the account changes. What they
  // learn must not lead to an upload into this account.
  await signIn('somebody else')
  answer()
  await settle()
  expect(cloud.records).toEqual([])
})

it('forgets the star when the login is given up', async () => {
  const records = useTextTranRecordStore()
  await records.handleRecord(pair('a'))
  const dialog = useAuthDialog()
  dialog.open()
  // The watcher has to see the dialog open first. Opening and closing within one tick would leave
  // its value unchanged, and the star would not be cleared.
  await nextTick()
  records.saveLoginFavorRecordIndex(0)
  dialog.close()
  // The star is cleared only while the user is signed out, so the watcher must run before `signIn`
  // sets the login flag.
  await nextTick()
  await signIn()
  await settle()
  expect(cloud.records).toMatchObject([{ srcText: 'a', favor: false }])
})

it('does not let a translation that is stored late take over the next text', async () => {
  const records = useTextTranRecordStore()
  await signIn()
  await settle()
  const answer = holdAnswers()
  const first = records.handleRecord(pair('first'))
  // The first translation already holds its own chapter. When its record arrives, the id is filed
  // under the past chapters and leaves the current record alone.
  records.startNewRecord()
  const second = records.handleRecord(pair('second'))
  answer()
  await Promise.all([first, second])
  await settle()
  expect(cloud.records.map(({ srcText }) => srcText)).toEqual(['second', 'first'])
  expect(records.currentRecord?.srcText).toBe('second')
})

it('favours a text that is still being stored in the record that it gets', async () => {
  const records = useTextTranRecordStore()
  await signIn()
  await settle()
  // The star comes first in the queue and makes a record with 'half'. The translation behind it
  // finds that record and updates it to 'whole', so one record results and not two.
  await Promise.all([
    records.favorRecord(records.currentRecordId, pair('text', 'half')),
    records.handleRecord(pair('text', 'whole')),
  ])
  await settle()
  expect(cloud.records).toMatchObject([{ targetText: 'whole', favor: true }])
  expect(records.isCurrentFavor).toBe(true)
})

it('takes a refused star back, wherever the record stands by then', async () => {
  const records = useTextTranRecordStore()
  await signIn()
  await settle()
  await records.handleRecord(pair('a'))
  await settle()
  cloud.refusal = '408011'
  const favouring = records.favorRecord('cloud-a')
  expect(records.recordList[0]?.favor).toBe(true)
  // Moves the starred record from place 0 to place 1 while the request is on its way. Undoing by
  // place would give [false, true]; undoing by id gives [true, false].
  records.recordList = [{ ...records.recordList[0]!, recordId: 'newer' }, ...records.recordList]
  await favouring
  expect(records.recordList.map(({ favor }) => favor)).toEqual([true, false])
})

it('takes a star back that was just given, also when the service has refused it', async () => {
  const records = useTextTranRecordStore()
  await signIn()
  await settle()
  await records.handleRecord(pair('a'))
  await settle()
  const toggleTwice = () =>
    Promise.all([records.favorRecord('cloud-a'), records.unFavorRecord('cloud-a')])
  await toggleTwice()
  expect(cloud.records[0]?.favor).toBe(false)
  cloud.refusal = '999999'
  await toggleTwice()
  expect(records.recordList[0]?.favor).toBe(false)
})

it('lists the text that a record has now, although the list can not be loaded', async () => {
  const records = useTextTranRecordStore()
  await signIn()
  await settle()
  await records.handleRecord(pair('a'))
  await settle()
  // The explanation exists in this list alone, since the service's records have none. It can
  // survive the update only if the entry is patched instead of replaced.
  records.recordList = records.recordList.map(record => ({ ...record, termExplanation: 'a is…' }))
  cloud.isListDown = true
  await records.handleRecord(pair('a', 'better'))
  expect(records.recordList).toMatchObject([{ targetText: 'better', termExplanation: 'a is…' }])
  // The same chapter goes on, so the record is updated with another source text. An explanation of
  // 'a' would be wrong for 'b' and is dropped.
  await records.handleRecord(pair('b'))
  expect(records.recordList).toMatchObject([{ srcText: 'b', termExplanation: undefined }])
})

it('gives a text a new record when its own was deleted elsewhere', async () => {
  const records = useTextTranRecordStore()
  await signIn()
  await settle()
  await records.handleRecord(pair('a'))
  await settle()
  // The store still lists the record, so it sends an update, is told that the record is gone and
  // creates a new one.
  cloud.records = []
  await records.handleRecord(pair('a', 'again'))
  await settle()
  expect(records.currentRecord).toMatchObject({ srcText: 'a', targetText: 'again' })
})

it('has the AI wait for the record of a text that was translated before the login', async () => {
  const records = useTextTranRecordStore()
  await records.handleRecord(pair('a'))
  const answer = holdAnswers()
  await signIn()
  // The current id is still the local one, which the service does not know, so the answer has to
  // wait for the upload.
  const provided = records.provideCurrentRecord(pair('a'))
  answer()
  expect(await provided).toBe('cloud-a')
})

it('has the AI go on with the record of a user who returns, before the list is there again', async () => {
  const records = useTextTranRecordStore()
  await signIn()
  await records.handleRecord(pair('a'))
  useUserStore().isLoggedIn = false
  await settle()
  const answer = holdAnswers()
  await signIn()
  // The list is empty, but the record was left under the same account. Its id is therefore still
  // good, and no successor is made.
  const provided = records.provideCurrentRecord(pair('a'))
  answer()
  expect(await provided).toBe('cloud-a')
  expect(cloud.records).toHaveLength(1)
})

it('gives a signed-out user’s text a new record when another window deleted its own', async () => {
  const store = useTextTranRecordStore()
  await store.handleRecord(pair('a'))
  // Takes the record out of storage behind the store's back, as another window would. The store's
  // own list still shows it.
  removeLocalRecords([store.currentRecordId!])
  await store.handleRecord(pair('a b'))
  expect(readLocalRecords().map(({ srcText }) => srcText)).toEqual(['a b'])
  expect(store.currentRecord?.srcText).toBe('a b')
})

it('does not show the service’s records after the sign-out', async () => {
  const records = useTextTranRecordStore()
  cloud.records = [{ recordId: 'private', srcLang: 'en-US' } as TextTranRecord]
  await signIn()
  await settle()
  const answer = holdAnswers()
  void records.handleRecord(pair('secret'))
  // Lets the request reach the gate before the sign-out, so that its answer arrives when the login
  // it belonged to has ended.
  await settle()
  useUserStore().$patch({ isLoggedIn: false, owner: '' })
  await nextTick()
  answer()
  await settle()
  expect(records.recordList).toEqual([])
})

it('takes nothing that waited along into the next login', async () => {
  const records = useTextTranRecordStore()
  await signIn()
  await settle()
  for (const text of ['a', 'b', 'c']) {
    records.startNewRecord()
    await records.handleRecord(pair(text))
  }
  const answer = holdAnswers()
  const changes = [
    records.favorRecord('cloud-a', pair('a')),
    records.favorRecord('cloud-b', pair('b')),
    records.unFavorRecord('cloud-c'),
    records.handleRecord(pair('d')),
    records.favorRecord(null, pair('e')),
  ]
  await settle()
  useUserStore().$patch({ isLoggedIn: false, owner: '' })
  await nextTick()
  // Emptied after the sign-out, so the held update of 'c' is answered with "gone". That would
  // normally create a new record, which must not happen in the next user's account.
  cloud.records = []
  await signIn('somebody else')
  answer()
  await Promise.all(changes)
  await settle()
  expect(cloud.records).toEqual([])
  expect(toast.error).not.toHaveBeenCalled()
})
