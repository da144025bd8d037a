// @vitest-environment happy-dom
import { describe, expect, it, vi } from 'vitest'
import type { HotwordConflictTerm } from '../foundation/api/termbases'
import { toast } from '../foundation/toast'
import { validateSpecialTerm } from './editor/device-rules'
import { withoutEmoji } from './editor/terms'
import { handleFinalValidation } from './upload/file-check'
import { buildHotwordImportTerms } from './upload/import-preview'
import { baseOfTask, termsOfTask } from './upload/tasks'

// Pins down the rules for termbase input: which terms a device accepts, which given file is taken,
// how chosen conflict terms become additions and updates, and what is read from a task's JSON.
// Refused files are observed through the number of error toasts, so the toast module is replaced
// by a spy.
vi.mock('../foundation/toast', () => ({ toast: { error: vi.fn() } }))

describe('a term of a translator device', () => {
  it.each([
    ['srcText', '海关', undefined],
    ['srcText', '𠮷野', undefined],
    ['srcText', '关', 'chineseTermLengthWarning'],
    ['srcText', '一二三四五六七八九十一', 'chineseTermLengthWarning'],
    ['srcText', '海关a', 'chineseTermFormatWarning'],
    ['srcText', '海 关', 'chineseTermFormatWarning'],
    ['srcText', '  ', 'emptyWarning'],
    ['targetText', `Well, "customs"-house!`, undefined],
    ['targetText', 'café', 'englishTermFormatWarning'],
    ['targetText', 'a — b', 'englishTermFormatWarning'],
    ['targetText', 'a'.repeat(51), 'englishTermLengthWarning'],
  ] as const)('%s %j: %s', (column, text, message) => {
    // Undefined stands for an accepted term. One Chinese character is too short and eleven are too
    // long, while '𠮷野' passes although its first character takes two UTF-16 units.
    expect(validateSpecialTerm(text, column)).toBe(message)
  })
})

it('takes emoji out of a text whole', () => {
  // The heart carries a variation selector and the astronaut is two emoji with a joiner, so any
  // code point left behind would fail this; the three spaces stay.
  expect(withoutEmoji('茶🍵 ❤️ 👩‍🚀 tea')).toBe('茶   tea')
})

it('takes one file of those that were given, and says what is wrong with the others', () => {
  // The own property hides the getter of File, so a file can claim 20 MB without holding a byte.
  const file = (name: string, size = 1) =>
    Object.defineProperty(new File([], name), 'size', { value: size })
  const taken = (files: File[]) => {
    vi.mocked(toast.error).mockClear()
    const name = handleFinalValidation(files, 'template')?.name
    return [name, vi.mocked(toast.error).mock.calls.length]
  }
  const large = 20 * 1024 * 1024
  expect(taken([file('a.xlsx', large - 1)])).toEqual(['a.xlsx', 0])
  // 20 MB divided by MEGABYTE gives 20, which must be below the limit and isn't; one byte less
  // passes.
  expect(taken([file('a.xlsx', large)])).toEqual([undefined, 1])
  expect(taken([file('a.XLSX')])).toEqual([undefined, 1])
  // The one message is about the count: a.txt drops out by its ending and b.xls by its size
  // without a word, because c.xls fits.
  expect(taken([file('a.txt'), file('b.xls', large), file('c.xls')])).toEqual(['c.xls', 1])
  expect(taken([file('a.xls', large), file('b.xls', large)])).toEqual([undefined, 2])
})

it('changes the stored term of a conflict, whichever was chosen, and adds the others', () => {
  const term = (targetText: string, contentId?: string): HotwordConflictTerm => ({
    srcText: '提单',
    targetText,
    source: contentId ? 'DATABASE' : 'UPLOAD',
    contentId,
  })
  const stored = term('B/L', 'c1')
  const normalTerms = [{ srcText: '海关', targetText: 'customs' }]
  const conflictGroups = [
    [stored, term('bill')],
    [term('x'), term('y')],
  ]
  const result = (chosen: HotwordConflictTerm[]) =>
    buildHotwordImportTerms({ normalTerms, conflictGroups }, chosen)
  // Choices match groups by position: 'bill' overwrites c1 because its group holds a DATABASE
  // term, 'y' is added because its group has none.
  expect(result([term('bill'), term('y')])).toEqual({
    addTerms: [...normalTerms, { srcText: '提单', targetText: 'y' }],
    updateTerms: [{ contentId: 'c1', srcText: '提单', targetText: 'bill' }],
  })
  expect(result([stored]).updateTerms).toEqual([
    { contentId: 'c1', srcText: '提单', targetText: 'B/L' },
  ])
})

it('reads what an extraction says of itself, and nothing out of what is no JSON', () => {
  const task = { recordId: 1, extractStatus: 'running' }
  expect(baseOfTask({ ...task, extInfo: '{"baseId":7}' })).toBe('7')
  expect(baseOfTask({ ...task, extInfo: '{}' })).toBe('')
  // 'null' parses but is no record, and '{' makes JSON.parse throw; both differ from '{}', which
  // is readable and merely names no termbase.
  for (const extInfo of [undefined, 'null', '{'])
    expect(baseOfTask({ ...task, extInfo })).toBe(undefined)
  expect(termsOfTask({ ...task, ext_info: '{"termsCount":3}' })).toBe(3)
  expect(termsOfTask({ ...task, ext_info: '?' })).toBe(0)
})
