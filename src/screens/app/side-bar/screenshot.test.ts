import { expect, it, vi } from 'vitest'
import { startScreenshotTranslation } from './screenshot'

const shell = vi.hoisted(() => ({ calls: [] as string[] }))

vi.mock('../../foundation/bridge', () => ({
  desktopBridge: {
    screenshot: {
      hideMainForCapture: async () => shell.calls.push('hide'),
      start: async () => {
        shell.calls.push('start')
        throw new Error('no screen')
      },
    },
    app: { focusMainWindow: () => shell.calls.push('focus') },
  },
}))
vi.mock('../../foundation/signed-in', () => ({ isSignedIn: async () => true }))
vi.mock('../../foundation/toast', () => ({ toast: { error: vi.fn() } }))
vi.mock('../../foundation/locales', () => ({
  useI18nMessageGlobal: () => ({ globalLocaleMsg: String }),
}))

it('says in sight that a capture has failed', async () => {
  await startScreenshotTranslation()
  expect(shell.calls).toEqual(['hide', 'start', 'focus'])
})
