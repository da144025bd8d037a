// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { useUserStore } from '../../foundation/user-store'
import { useTranslationStyleStore } from './translation-style-store'

const load = vi.hoisted(() => vi.fn())
vi.mock('../../foundation/api/records', () => ({
  fetchUserTransConfig: load,
  updateUserTransConfig: async () => ({ code: '000000' }),
}))

const stored = (value: string) => ({
  code: '000000',
  data: [{ key: 'transStylePromptWebText', value }],
})

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().$patch({ userInfo: { userid: 'me' }, session: 'session', isLoggedIn: true })
})

it('is off after every load, also after one that fails', async () => {
  const style = useTranslationStyleStore()
  await style.saveTranslationStyle('short')
  style.setEnabled(true)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  load.mockRejectedValueOnce(new Error('The network is down'))
  await style.loadTranslationStyle()
  expect([style.styleDescription, style.styleInstruction]).toEqual(['short', ''])
})

it.each([
  ['what was saved since', 'new', async () => {}],
  ['a sign-out', '', async () => useUserStore().$patch({ isLoggedIn: false })],
])('lets no late load undo %s', async (_, description, change) => {
  const style = useTranslationStyleStore()
  let answer = (_: unknown) => {}
  load.mockReturnValueOnce(
    new Promise(resolve => {
      answer = resolve
    }),
  )
  const loading = style.loadTranslationStyle()
  await style.saveTranslationStyle(description)
  style.setEnabled(true)
  await change()
  answer(stored('old'))
  await loading
  expect(style.styleInstruction).toBe(description)
})

it("is not the next user's, who has none", async () => {
  const style = useTranslationStyleStore()
  await style.saveTranslationStyle('short')
  load.mockResolvedValueOnce({ code: '000000', data: [] })
  useUserStore().$patch({ userInfo: { userid: 'other' } })
  await nextTick()
  expect(style.styleDescription).toBe('')
})
