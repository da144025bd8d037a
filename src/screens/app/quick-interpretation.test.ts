import { expect, it, vi } from 'vitest'
import { handleQuickSimultaneousRequest } from './quick-interpretation'

const steps = vi.hoisted((): string[] => [])

vi.mock('./features', () => ({
  useFeatures: () => ({
    load: async () => {
      await new Promise(resolve => setTimeout(resolve, 20))
      steps.push('loaded')
    },
    requestAutoStart: () => steps.push('started'),
  }),
}))
vi.mock('../foundation/signed-in', () => ({ isSignedIn: async () => true }))
vi.mock('./routes', () => ({
  router: { currentRoute: { value: { path: '/' } }, push: () => steps.push('opened') },
}))
vi.mock('../foundation/user-store', () => ({ useUserStore: () => ({}) }))

it('starts the interpretation once it is loaded, however early it is asked for', async () => {
  await handleQuickSimultaneousRequest()
  expect(steps).toEqual(['loaded', 'started', 'opened'])
})
