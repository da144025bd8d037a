import { beforeEach, expect, it, vi } from 'vitest'
import { handleQuickSimultaneousRequest } from './quick-interpretation'

const steps = vi.hoisted((): string[] => [])
const route = vi.hoisted(() => ({ value: { path: '/' } }))
const push = vi.hoisted(() => vi.fn())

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
vi.mock('./routes', () => ({ router: { currentRoute: route, push } }))
vi.mock('../foundation/user-store', () => ({ useUserStore: () => ({}) }))

beforeEach(() => {
  steps.length = 0
})

it('starts the interpretation once it is loaded, however early it is asked for', async () => {
  push.mockImplementation(async path => {
    route.value = { path }
    steps.push('opened')
  })
  await handleQuickSimultaneousRequest()
  expect(steps).toEqual(['loaded', 'opened', 'started'])
})

it('starts nothing, now or later, when the user goes to another page meanwhile', async () => {
  push.mockImplementation(async () => {
    route.value = { path: '/terminology-database' }
  })
  await handleQuickSimultaneousRequest()
  expect(steps).toEqual(['loaded'])
})
