// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import * as api from '../../foundation/api/termbases'
import { TransferError } from '../../foundation/request'
import { LoadStatus } from '../load-status'
import { whenSaved } from '../saving'
import { useTerminologyBaseDetail } from './detail-model'
import { useTermEditing } from './term-editing'
import { BLANK, type TermTexts } from './terms'

vi.mock('../../foundation/toast', () => ({ toast: { error: vi.fn(), warning: vi.fn() } }))
// Without a factory, the functions of the module become mocks that return undefined until
// beforeEach gives them an implementation.
vi.mock('../../foundation/api/termbases')

const reply = <Data>(data: Data, code = '000000') => ({ code, desc: '', data })
const device = { baseId: 'base', name: 'x', source: '', target: '', transDeviceSpecial: true }

/** The changes that wait for the service's answer. */
let changes: { texts: object; answer: (code?: string) => void; lose: (error?: Error) => void }[]
/** What the service answers with the list. */
let terms: api.TermPair[]

// Implementations are set anew for each test, so one that a test replaces for good doesn't reach
// the next.
beforeEach(() => {
  setActivePinia(createPinia())
  changes = []
  terms = [{ contentId: 'c1', srcText: '海', targetText: 'sea' }]
  // Records a change and leaves its promise pending, so that a test decides when and how the
  // service answers, and in which order.
  const hold = (texts: TermTexts, answer: (code?: string) => void, lose: (error?: Error) => void) =>
    changes.push({ texts: { srcText: texts.srcText, targetText: texts.targetText }, answer, lose })
  vi.mocked(api.updateHotwordContent).mockImplementation(
    texts =>
      new Promise((resolve, reject) => {
        hold(
          texts as TermTexts,
          code => resolve(reply(null, code)),
          (error = new Error('cut')) => reject(error),
        )
      }),
  )
  vi.mocked(api.addHotwordContent).mockImplementation(
    texts =>
      new Promise((resolve, reject) => {
        const { srcText, targetText } = texts as TermTexts
        // A term joins the service's list only when it is answered; one that is lost was never
        // stored here.
        const answer = () => {
          terms.push({ contentId: srcText, srcText, targetText })
          resolve(reply({ contentId: srcText, srcText, targetText }))
        }
        hold({ srcText, targetText }, answer, (error = new Error('cut')) => reject(error))
      }),
  )
  vi.mocked(api.getHotwordBaseDetailInfo).mockImplementation(async () =>
    reply({ ...device, transDeviceSpecial: false, number: terms.length }),
  )
  // A new array each time, so that terms pushed later don't show up in a list that was already
  // loaded. The terms in it are shared.
  vi.mocked(api.exportHotwordBase).mockImplementation(async () => reply([...terms]))
})

/** The next test would wait for what this one has left. */
afterEach(async () => {
  // A promise that was answered or lost before ignores this; it only releases those still pending.
  for (const { answer } of changes) answer()
  await whenSaved()
})

async function open() {
  const openReplaceDialog = async () => true
  const focusCell = vi.fn()
  const { model, editing } = effectScope().run(() => {
    const model = useTerminologyBaseDetail('base')
    return { model, editing: useTermEditing({ model, focusCell, openReplaceDialog }) }
  })!
  await model.loadDetail()
  // Looked up at each call, because loading may put other row objects in the list.
  const row = () => model.list.value[0]!
  // Goes through the same steps as a user: the text changes, the input is reported, then the cell
  // is left.
  const edit = (column: 'srcText' | 'targetText', text: string) => {
    row()[column] = text
    editing.handleInput(row(), column)
    editing.handleBlur(row(), column)
  }
  const add = (texts: TermTexts) => {
    editing.showAddRow()
    // The row for new terms is the last one of the list.
    const added = model.list.value.at(-1)!
    Object.assign(added, texts)
    editing.submitAddRow(added)
    return added
  }
  return { model, editing, focusCell, row, edit, add }
}
/**
 * Waits until that many changes in all have reached the service, answered ones included.
 */
const arrived = (count: number) => vi.waitFor(() => expect(changes).toHaveLength(count))

it('leaves what is typed in one cell alone while the other one is stored', async () => {
  const { row, edit } = await open()
  edit('srcText', '海关')
  // Typed but not left, so the first change must still carry the stored "sea", and its answer must
  // not overwrite "cust".
  row().targetText = 'cust'
  await arrived(1)
  expect(changes[0]?.texts).toEqual({ srcText: '海关', targetText: 'sea' })
  changes[0]?.answer()
  await row().saving
  expect(row().targetText).toBe('cust')
  edit('targetText', 'customs')
  await arrived(2)
  expect(changes[1]?.texts).toEqual({ srcText: '海关', targetText: 'customs' })
})

it('sends the changes of a term in their order, without a text that was refused', async () => {
  const { row, edit } = await open()
  edit('srcText', 'bad')
  await arrived(1)
  edit('targetText', 'ocean')
  // The refusal puts 海 back. The second change waited for it, so it goes out with 海 and "ocean"
  // instead of "bad".
  changes[0]?.answer('610012')
  await arrived(2)
  expect(row().srcText).toBe('海')
  expect(changes[1]?.texts).toEqual({ srcText: '海', targetText: 'ocean' })
})

it.each([
  ['while another one is stored', 'answer'],
  ['after the answer to another one was lost', 'lose'],
] as const)('stores a text that is typed back %s', async (_, end) => {
  // "sea" is what the list was loaded with, yet it must be sent: "ocean" is under way or may have
  // been stored, so comparing with the loaded text alone would miss the change.
  const { edit } = await open()
  edit('targetText', 'ocean')
  await arrived(1)
  if (end === 'answer') edit('targetText', 'sea')
  changes[0]?.[end]()
  await vi.waitFor(() => expect(api.updateHotwordContent).toHaveBeenCalled())
  if (end === 'lose') edit('targetText', 'sea')
  await arrived(2)
  expect(changes[1]?.texts).toEqual({ srcText: '海', targetText: 'sea' })
})

it('sends nothing that nobody has typed, also after a lost answer', async () => {
  const { editing, row, edit } = await open()
  edit('targetText', 'ocean')
  await arrived(1)
  changes[0]?.lose()
  await row().saving
  // The cell is left without any input since the loss, so this must not start another saving.
  editing.handleBlur(row(), 'targetText')
  expect(row().saving).toBe(undefined)
})

it('takes a new term away that was lost and then emptied, and goes on with the next', async () => {
  const { model, editing, focusCell, add } = await open()
  const lost = add({ srcText: '山', targetText: 'hill' })
  await arrived(1)
  changes[0]?.lose()
  await lost.saving
  // The lost row is now followed by an open one, so it can be removed without leaving the user
  // nowhere to type.
  editing.showAddRow()
  // Only the focus that Enter sets is to count below, not the one from opening the row.
  focusCell.mockClear()
  Object.assign(lost, BLANK)
  editing.handleEnter(new KeyboardEvent('keydown'), lost, 'srcText')
  expect(model.list.value).not.toContain(lost)
  expect(focusCell).toHaveBeenCalledWith(model.list.value.at(-1), 'srcText')
})

it('leaves Enter to an input method', async () => {
  const { editing, row } = await open()
  row().srcText = 'hai'
  // While a text is being composed, Enter picks a candidate. The half-written "hai" must not be
  // sent.
  const event = new KeyboardEvent('keydown', { key: 'Enter', isComposing: true })
  editing.handleEnter(event, row(), 'srcText')
  expect(row().saving).toBe(undefined)
})

it('brings the saved text back when a cell is emptied, also one that is saved only then', async () => {
  const { row, edit } = await open()
  edit('targetText', 'ocean')
  await arrived(1)
  // Emptied while "ocean" is still on its way. The text to restore is the one saved by then,
  // "ocean", not the "sea" that was loaded.
  edit('targetText', '')
  changes[0]?.answer()
  await row().saving
  expect(row().targetText).toBe('ocean')
})

it('loads the list once the service has all changes, and counts a new term once', async () => {
  const { model, edit, add } = await open()
  edit('srcText', '海关')
  add({ srcText: '山', targetText: 'hill' })
  await arrived(2)
  // Asked for while two changes are pending; a list fetched now would still say 海 and lack 山.
  const loaded = model.loadDetail()
  // The mocked update doesn't touch the list, so the test stores the changed text itself.
  terms[0]!.srcText = '海关'
  for (const { answer } of changes) answer()
  await loaded
  expect(model.list.value.map(({ srcText }) => srcText)).toEqual(['海关', '山'])
  // One loaded term and one added make 2; counting the new one both on its answer and on loading
  // would give 3.
  expect(model.currentContentCount.value).toBe(2)
})

it('sends nothing more into a lasting silence', async () => {
  const { add, editing, row } = await open()
  const rows = ['山', '川', '海港', '湖'].map(srcText => add({ srcText, targetText: 'x' }))
  // Only the first two of the four terms reach the service. After two timeouts in a row the other
  // two fail unsent.
  for (const at of [0, 1]) {
    await arrived(at + 1)
    // A cell in which nothing was typed has no answer from the service.
    editing.handleBlur(row(), 'srcText')
    changes[at]?.lose(new TransferError('timeout', ''))
  }
  await whenSaved()
  expect(rows.map(({ isFailed }) => isFailed)).toEqual([true, true, true, true])
  // Four rows have failed, but only two requests were made.
  expect(changes).toHaveLength(2)
  // A term typed afterwards is tried again, so the silence doesn't block the editor for good.
  const next = add({ srcText: '茶', targetText: 'tea' })
  await arrived(3)
  changes[2]?.answer()
  await next.saving
  expect(next.contentId).toBe('茶')
})

it('adds a term to the glossary where it was typed, also when another one is open by then', async () => {
  vi.mocked(api.getHotwordBaseDetailInfo).mockResolvedValue(reply(device))
  const { model, add } = await open()
  await model.openGlossaryType('ITS')
  const { saving } = add({ srcText: '海关', targetText: 'customs' })
  await arrived(1)
  // The other glossary is opened before the answer comes, so the answer must be credited to ITS,
  // where the term was typed.
  const opened = model.openGlossaryType('IAT')
  changes[0]?.answer()
  await saving
  await opened
  const [sent] = vi.mocked(api.addHotwordContent).mock.lastCall!
  expect(sent).toEqual({
    baseId: 'base',
    glossaryType: 'ITS',
    srcText: '海关',
    targetText: 'customs',
  })
  // Only the count of ITS goes up, although IAT is the one being opened.
  expect([model.baseDetail.value.iatNumber, model.baseDetail.value.itsNumber]).toEqual([0, 1])
})

it('shows no terms before it is known what they belong to', async () => {
  // Only the first request fails; the later ones fall back to what beforeEach has set or to the
  // next one-time implementation.
  vi.mocked(api.getHotwordBaseDetailInfo).mockRejectedValueOnce(new Error('cut'))
  const { model } = await open()
  expect([model.listLoadingStatus.value, model.list.value]).toEqual([LoadStatus.failed, []])
  let next: Promise<void> | undefined
  vi.mocked(api.getHotwordBaseDetailInfo).mockImplementationOnce(async () => {
    // A newer load starts while the older one is still waiting for its answer, and then the older
    // one fails.
    next = model.loadDetail()
    throw new Error('cut')
  })
  await model.loadDetail()
  // The late failure must not replace the state of the newer load, which is still running.
  expect(model.listLoadingStatus.value).toBe(LoadStatus.loading)
  await next
  expect([model.listLoadingStatus.value, model.list.value.length]).toEqual([LoadStatus.loaded, 1])
})

it('unticks what a search has hidden', async () => {
  const { model, row } = await open()
  model.toggleRowSelect(row())
  // The list now holds c2 only, so the tick of c1 has no row any more and must go. The null
  // translation arrives in the row as an empty text.
  terms = [{ contentId: 'c2', srcText: '山', targetText: null }]
  await model.loadBaseList()
  expect([...model.selectedIds.value]).toEqual([])
  expect(row().targetText).toBe('')
})
