// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import * as api from '../../foundation/api/termbases'
import { LoadStatus } from '../load-status'
import { useTerminologyBaseDetail } from './detail-model'

vi.mock('../../foundation/toast', () => ({ toast: { error: vi.fn(), warning: vi.fn() } }))
vi.mock('../../foundation/api/termbases')

const reply = <Data>(data: Data, code = '000000') => ({ code, desc: '', data })
const glossary = { baseId: 'base' }

/** The changes that wait for the service's answer. */
let changes: { texts: object; answer: (code?: string) => void }[]

beforeEach(() => {
  setActivePinia(createPinia())
  changes = []
  vi.mocked(api.updateHotwordContent).mockImplementation(
    ({ srcText, targetText }) =>
      new Promise(resolve => {
        const answer = (code?: string) => resolve(reply(null, code))
        changes.push({ texts: { srcText, targetText }, answer })
      }),
  )
  vi.mocked(api.getHotwordBaseDetailInfo).mockResolvedValue(
    reply({ baseId: 'base', name: '', source: '', target: '' }),
  )
  answerList('海', 'sea')
})

const answerList = (srcText: string, targetText: string) =>
  vi
    .mocked(api.exportHotwordBase)
    .mockResolvedValue(reply([{ contentId: 'c1', srcText, targetText }]))

async function open() {
  const model = effectScope().run(() => useTerminologyBaseDetail('base'))!
  await model.loadDetail()
  const row = () => model.list.value[0]!
  const edit = (change: object) => {
    Object.assign(row(), change)
    return model.updateTerminologyContent(glossary, 'c1', change, row()).catch(() => 'refused')
  }
  return { model, row, edit }
}
const arrived = (count: number) => vi.waitFor(() => expect(changes).toHaveLength(count))

it('leaves what is typed in one cell alone while the other one is stored', async () => {
  const { row, edit } = await open()
  const first = edit({ srcText: '海关' })
  row().targetText = 'cust'
  await arrived(1)
  expect(changes[0]?.texts).toEqual({ srcText: '海关', targetText: 'sea' })
  changes[0]?.answer()
  await first
  expect(row().targetText).toBe('cust')

  const second = edit({ targetText: 'customs' })
  await arrived(2)
  changes[1]?.answer()
  await second
  expect(changes[1]?.texts).toEqual({ srcText: '海关', targetText: 'customs' })
})

it('sends the changes of a term in their order, without a text that was refused', async () => {
  const { edit } = await open()
  const first = edit({ srcText: 'bad' })
  await arrived(1)
  const second = edit({ targetText: 'ocean' })
  changes[0]?.answer('610012')
  expect(await first).toBe('refused')
  await arrived(2)
  expect(changes[1]?.texts).toEqual({ srcText: '海', targetText: 'ocean' })
  changes[1]?.answer()
  await second
})

it('sends a text that was typed back after the answer to another one got lost', async () => {
  const { edit } = await open()
  vi.mocked(api.updateHotwordContent).mockRejectedValueOnce(new Error('cut'))
  const lost = edit({ targetText: 'ocean' })
  await lost
  const back = edit({ targetText: 'sea' })
  await arrived(1)
  expect(changes[0]?.texts).toEqual({ srcText: '海', targetText: 'sea' })
  changes[0]?.answer()
  await back
})

it('shows a change whose answer comes after an older list', async () => {
  const { model, row, edit } = await open()
  const change = edit({ srcText: '海关' })
  await arrived(1)
  await model.loadBaseList()
  expect(row().srcText).toBe('海')
  changes[0]?.answer()
  await change
  expect(row().srcText).toBe('海关')
})

it('shows no terms before it is known what they belong to', async () => {
  vi.mocked(api.getHotwordBaseDetailInfo).mockRejectedValueOnce(new Error('cut'))
  const { model } = await open()
  expect([model.listLoadingStatus.value, model.list.value]).toEqual([LoadStatus.failed, []])
  await model.loadDetail()
  expect([model.listLoadingStatus.value, model.list.value.length]).toEqual([LoadStatus.loaded, 1])
})

it('unticks what a search has hidden', async () => {
  const { model, row } = await open()
  model.toggleRowSelect(row())
  vi.mocked(api.exportHotwordBase).mockResolvedValue(
    reply([{ contentId: 'c2', srcText: '山', targetText: null }]),
  )
  await model.loadBaseList()
  expect([...model.selectedRowList.value]).toEqual([])
  expect(row().targetText).toBe('')
})

it('adds a term to the glossary where it was typed, also when another one is open by then', async () => {
  vi.mocked(api.getHotwordBaseDetailInfo).mockResolvedValue(
    reply({ baseId: 'base', name: '', source: '', target: '', transDeviceSpecial: true }),
  )
  const { model } = await open()
  await model.openGlossaryType('ITS')
  const typed = model.openGlossary()
  const texts = { srcText: '海关', targetText: 'customs' }
  model.list.value.push({ key: 'new', contentId: 'addRow', ...texts })
  const added = model.addRow.value!
  await model.openGlossaryType('IAT')
  vi.mocked(api.addHotwordContent).mockResolvedValue(reply({ contentId: 'c9', ...texts }))
  await model.addTerminologyContent(typed, added, texts)
  expect(api.addHotwordContent).toHaveBeenCalledWith({
    baseId: 'base',
    glossaryType: 'ITS',
    ...texts,
  })
  expect(model.list.value.map(({ contentId }) => contentId)).toEqual(['c1'])
  expect([model.baseDetail.value.iatNumber, model.baseDetail.value.itsNumber]).toEqual([0, 1])
})

it('shows a new term once, and counts it once, when the list is loaded while it is stored', async () => {
  const { model } = await open()
  const texts = { srcText: '山', targetText: 'hill' }
  model.list.value.push({ key: 'new', contentId: 'addRow', ...texts })
  const stored = { contentId: 'c2', ...texts }
  let answer = () => {}
  vi.mocked(api.addHotwordContent).mockReturnValue(
    new Promise(resolve => {
      answer = () => resolve(reply(stored))
    }),
  )
  const added = model.addTerminologyContent(glossary, model.addRow.value!, texts)
  vi.mocked(api.getHotwordBaseDetailInfo).mockResolvedValue(
    reply({ baseId: 'base', name: '', source: '', target: '', number: 2 }),
  )
  const term = { contentId: 'c1', srcText: '海', targetText: 'sea' }
  vi.mocked(api.exportHotwordBase).mockResolvedValue(reply([term, stored]))
  await model.loadDetail()
  answer()
  await added
  expect(model.list.value.map(({ contentId }) => contentId)).toEqual(['c1', 'c2'])
  expect(model.currentContentCount.value).toBe(2)
})

it('loads a list again that is older than a change', async () => {
  const { model, row, edit } = await open()
  const change = edit({ srcText: '海关' })
  await arrived(1)
  let answer = () => {}
  const older = reply([{ contentId: 'c1', srcText: '海', targetText: 'sea' }])
  vi.mocked(api.exportHotwordBase).mockReturnValueOnce(
    new Promise(resolve => {
      answer = () => resolve(older)
    }),
  )
  const loaded = model.loadBaseList()
  changes[0]?.answer()
  await change
  answerList('海关', 'sea')
  answer()
  await loaded
  expect(row().srcText).toBe('海关')
})
