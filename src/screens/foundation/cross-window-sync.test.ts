/*
 * Plays the shell's part for one bound record: `bind` catches the listener, so that a test can
 * deliver patches by hand and look at what is pushed. Watchers run in batches, hence the wait for
 * `nextTick` between a change and what is expected of it.
 */
import { expect, it, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { bindCrossWindowSync } from './cross-window-sync'

interface Shared {
  a: number
  b: number
  list: { n: number }[]
}

function bind(options: { pulled?: Partial<Shared>; hasEcho?: boolean } = {}) {
  const state = reactive<Shared>({ a: 0, b: 5, list: [{ n: 1 }] })
  const push = vi.fn()
  let receive: (patch?: Partial<Shared> | null) => void = () => {}
  const unbind = bindCrossWindowSync({
    state,
    push,
    subscribe: listener => {
      receive = listener
      return () => {
        receive = () => {}
      }
    },
    pull: async () => options.pulled,
    hasEcho: options.hasEcho,
  })
  // Wrapped, because `receive` is replaced on unsubscribing and the listener itself would outlive
  // that.
  return { state, push, unbind, receive: (patch?: Partial<Shared> | null) => receive(patch) }
}

it('takes over what the shell knows, and pushes only changes of its own', async () => {
  const { state, push, receive, unbind } = bind({ pulled: { a: 1 } })
  await nextTick()
  await nextTick()
  expect(state).toMatchObject({ a: 1, b: 5 })

  receive({ a: 2 })
  receive(null)
  await nextTick()
  expect(state).toMatchObject({ a: 2, b: 5 })
  expect(push).not.toHaveBeenCalled()

  state.b = 6
  // A change deep inside the list counts as well, and both changes of this tick leave in a single
  // push.
  state.list[0]!.n = 2
  await nextTick()
  expect(push.mock.calls).toEqual([[{ a: 2, b: 6, list: [{ n: 2 }] }]])

  unbind()
  state.b = 7
  await nextTick()
  expect(push).toHaveBeenCalledOnce()
})

it('does not let a late echo undo newer typing', async () => {
  const { state, push, receive } = bind({ hasEcho: true })
  state.a = 1
  await nextTick()
  state.a = 2
  // The echo of the first push still says a = 1 while the user is at 2. It uses up the one awaited
  // echo and is not merged.
  receive(push.mock.calls[0]?.[0])
  await nextTick()
  expect(state.a).toBe(2)
  receive(push.mock.calls[1]?.[0])
  // Both echoes are used up by now, so this patch counts as another window's change and is merged
  // at once.
  receive({ a: 3 })
  expect(state.a).toBe(3)
})
