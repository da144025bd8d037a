// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { afterEach, expect, test } from 'vitest'
import { defineComponent, nextTick, ref, useTemplateRef } from 'vue'
import { vArrowKeys } from './arrow-keys'
import { useReturningFocus } from './returning-focus'

const mounted: { unmount(): void }[] = []
afterEach(() => {
  // `splice(0)` empties the list as it hands the wrappers over, so no later test unmounts them a
  // second time.
  for (const wrapper of mounted.splice(0)) wrapper.unmount()
})

/**
 * Mounts a template with `v-arrow-keys` registered. It must be attached to the document, because
 * an element outside it cannot take the focus.
 */
function show(template: string, setup: () => object = () => ({})) {
  const directives = { arrowKeys: vArrowKeys }
  const wrapper = mount(defineComponent({ template, setup, directives }), {
    attachTo: document.body,
  })
  mounted.push(wrapper)
  return wrapper
}

/**
 * Each key goes to whatever has the focus at that moment, so several keys in a row follow it. The
 * tick lets Vue render and run the directive's `updated` hook before the next key.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    await nextTick()
  }
  return document.activeElement!.textContent
}

test('radio buttons are one stop, chosen as they are reached, without those that are disabled', async () => {
  const wrapper = show(
    `<div v-arrow-keys role="radiogroup">
      <button v-for="name in ['a', 'b', 'c', 'd']" role="radio" :disabled="name === 'c'"
        :aria-checked="name === chosen" @click="chosen = name">{{ name }}</button>
    </div>`,
    () => ({ chosen: ref('b') }),
  )
  const stops = () => wrapper.findAll('[tabindex="0"]').map(stop => stop.text())
  expect(stops()).toEqual(['b'])
  wrapper.get<HTMLElement>('[tabindex="0"]').element.focus()
  // The disabled c is left out, so the items are a, b, d: from b at index 1 the step is 2, which
  // is d.
  expect(await press('ArrowRight')).toBe('d')
  // Reaching d clicked it, which changed `chosen`; the render that followed moved the one
  // `tabindex="0"` along.
  expect(stops()).toEqual(['d'])
  // Past the end it wraps: 2 + 1 = 3, and 3 % 3 = 0 gives a. Backwards from a, -1 % 3 stays -1,
  // which `at` reads as the last item.
  expect(await press('ArrowDown')).toBe('a')
  expect(await press('ArrowLeft')).toBe('d')
  expect(await press('Home')).toBe('a')
  expect(await press('End')).toBe('d')
})

test('a menu only moves the focus, and leaves its submenu alone', async () => {
  const clicks: string[] = []
  const wrapper = show(
    `<div v-arrow-keys role="menu">
      <button role="menuitem" @click="click('a')">a</button>
      <div v-arrow-keys role="menu">
        <button id="inner" role="menuitem">x</button><button role="menuitem">y</button>
      </div>
      <button role="menuitem">b</button>
    </div>`,
    () => ({ click: (name: string) => clicks.push(name) }),
  )
  wrapper.get<HTMLElement>('button').element.focus()
  expect(await press('ArrowDown')).toBe('b')
  // ArrowRight has no step in a menu, so the handler returns and the focus stays on b.
  expect(await press('ArrowRight')).toBe('b')
  expect(await press('ArrowDown')).toBe('a')
  wrapper.get<HTMLElement>('#inner').element.focus()
  // The inner menu has its own listener and its own items, x and y; the outer one counts only a
  // and b.
  expect(await press('ArrowDown')).toBe('y')
  expect(clicks).toEqual([])
})

test('who was inside a panel that goes away continues at what opened it', async () => {
  const isOpen = ref(false)
  const wrapper = show(
    `<button id="opener" /><input>
    <div v-if="isOpen" ref="panel" tabindex="-1"><button id="inner" /></div>`,
    () => {
      useReturningFocus(useTemplateRef('panel'), { takes: true })
      return { isOpen }
    },
  )
  const opener = wrapper.get<HTMLElement>('#opener').element
  const input = wrapper.get('input').element

  // The opener needs the focus before the panel appears, since that is when the element to return
  // to is recorded. After closing, one tick removes the panel and another is for the wait inside
  // `leave`.
  async function close(before: () => void) {
    opener.focus()
    isOpen.value = true
    await nextTick()
    expect(document.activeElement).toBe(wrapper.get('[tabindex="-1"]').element)
    before()
    isOpen.value = false
    await nextTick()
    await nextTick()
    return document.activeElement
  }
  expect(await close(() => wrapper.get<HTMLElement>('#inner').element.focus())).toBe(opener)
  // With the focus outside the panel, `leave` stops at its first check and the input keeps it.
  expect(await close(() => input.focus())).toBe(input)
})

test('so does who was inside a component that goes away as a whole', async () => {
  const isOpen = ref(false)
  const Panel = defineComponent({
    template: '<div ref="panel" tabindex="-1" />',
    setup: () => useReturningFocus(useTemplateRef('panel'), { takes: true }),
  })
  const wrapper = show('<button /><component :is="Panel" v-if="isOpen" />', () => ({
    isOpen,
    Panel,
  }))
  const opener = wrapper.get('button').element
  opener.focus()
  isOpen.value = true
  await nextTick()
  expect(document.activeElement).not.toBe(opener)
  // Here the watcher inside the panel goes with its component, so the return depends on
  // `onBeforeUnmount`.
  isOpen.value = false
  await nextTick()
  await nextTick()
  expect(document.activeElement).toBe(opener)
})
