// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'

it('opens although the deployment has set no address and no key', async () => {
  // Set before the imports, so that the modules already load without settings.
  vi.stubGlobal('__BUILD_ENV__', {})
  const { createPage } = await import('./page')
  const { useUserStore } = await import('./user-store')
  const { request } = await import('./request')
  const page = createPage({ setup: () => () => `Signed in: ${useUserStore().isLoggedIn}` })
  page.mount(document.body)
  expect(document.body.textContent).toBe('Signed in: false')
  // The page's configuration reads its settings through getters, so a missing one rejects the
  // request instead of stopping `createPage`.
  await expect(request({ url: '/business/v1/any' })).rejects.toThrow('Missing QUORVIX_MAGICNAME')
})
