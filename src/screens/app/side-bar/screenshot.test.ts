import { beforeEach, expect, it, vi } from 'vitest'
import { startScreenshotTranslation } from './screenshot'

const shell = vi.hoisted(() => ({
  calls: [] as string[],
  start: undefined as unknown,
}))

vi.mock('../../foundation/bridge', () => ({
  desktopBridge: {
    screenshot: {
      hideMainForCapture: async () => shell.calls.push('hide'),
      start: async () => {
        shell.calls.push('start')
        if (shell.start instanceof Error) throw shell.start
        return shell.start
      },
      close: () => shell.calls.push('close'),
    },
  },
}))
vi.mock('../../foundation/signed-in', () => ({ isSignedIn: async () => true }))
vi.mock('../../foundation/toast', () => ({ toast: { error: vi.fn() } }))
vi.mock('../../foundation/locales', () => ({
  useI18nMessageGlobal: () => ({ globalLocaleMsg: String }),
}))

beforeEach(() => {
  shell.calls = []
})

it.each([
  ['starts', { ok: true }, false],
  ['is refused', { ok: false, reason: 'permission-denied' }, true],
  ['runs already', { ok: false, reason: 'already-active' }, false],
  ['fails', new Error('no screen'), true],
])(
  'brings the hidden window back when a capture that %s leaves nothing else to do so',
  async (_, result, comesBack) => {
    shell.start = result
    await startScreenshotTranslation()
    expect(shell.calls).toEqual(['hide', 'start', ...(comesBack ? ['close'] : [])])
  },
)
