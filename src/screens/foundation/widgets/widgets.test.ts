// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import DrpSelect from './DrpSelect.vue'
import { holdSecondClicks } from './double-clicks'
import IconButton from './IconButton.vue'

const options = [
  { label: '中文 Chinese', value: 'zh' },
  { label: '英语 English', value: 'en' },
]
const mounted: { unmount(): void }[] = []

function select(props: object = {}) {
  const wrapper = mount(DrpSelect<string>, {
    props: { options, modelValue: 'zh', ...props },
    attachTo: document.body,
  })
  mounted.push(wrapper)
  return wrapper
}

// Fills the method in only where the test environment lacks it; an existing one stays.
HTMLElement.prototype.showPopover ??= () => {}

afterEach(() => {
  for (const wrapper of mounted.splice(0)) wrapper.unmount()
})

test('opening one selector closes the one that was open', async () => {
  const first = select()
  const second = select()
  await first.get('.box').trigger('click')
  // A right click opens the second selector as well, so the first must close for either button.
  await second.get('.box').trigger('contextmenu')
  expect(first.find('.menu').exists()).toBe(false)
  expect(second.find('.menu').exists()).toBe(true)
  // One event for its own opening, one for being closed by the other selector.
  expect(first.emitted('visible-change')).toEqual([[true], [false]])
})

test('a choice is reported and closes the menu, by mouse and by keyboard', async () => {
  const itemClick = vi.fn()
  const wrapper = select({ itemClick })
  await wrapper.get('.box').trigger('click')
  await wrapper.findAll('.option')[1]!.trigger('click')
  // The first Enter opens the closed menu, ArrowDown moves on and the second Enter chooses.
  // Nothing writes the emitted value back to the prop, which is still 'zh', so the keyboard
  // arrives at 'en' again.
  for (const key of ['Enter', 'ArrowDown', 'Enter']) {
    await wrapper.get('.box').trigger('keydown', { key })
  }
  expect(wrapper.emitted('update:modelValue')).toEqual([['en'], ['en']])
  expect(itemClick.mock.calls).toEqual([['en'], ['en']])
  expect(wrapper.find('.menu').exists()).toBe(false)
})

test('a double click on a choice does nothing to what lies below the menu', async () => {
  // Its listener sits on the window and outlasts this test. Later clicks here carry no `detail`
  // above 1, so they pass through it.
  holdSecondClicks()
  const onClick = vi.fn()
  const below = mount(IconButton, { attrs: { onClick }, attachTo: document.body })
  mounted.push(below)
  const wrapper = select()
  await wrapper.get('.box').trigger('click')
  // This click marks the panel as the last place clicked, which is what makes the next one count
  // as falling below it.
  await wrapper.findAll('.option')[1]!.trigger('click', { detail: 1 })
  // `detail: 2` is how the browser marks the second half of a double click. The event is stopped
  // in the capture phase, before the button's own listener.
  await below.trigger('click', { detail: 2 })
  expect(onClick).not.toHaveBeenCalled()
  // A first click passes even straight after the menu, and clears the memory of the panel.
  await below.trigger('click', { detail: 1 })
  expect(onClick).toHaveBeenCalledOnce()
})

test('a disabled selector stays closed', async () => {
  const wrapper = select({ disabled: true })
  await wrapper.get('.box').trigger('click')
  await wrapper.get('.box').trigger('contextmenu')
  // Opening is tried in each way the other tests use: left click, right click and Enter.
  await wrapper.get('.box').trigger('keydown', { key: 'Enter' })
  expect(wrapper.find('.menu').exists()).toBe(false)
})

test('an icon button passes clicks only while it is enabled, however it began', async () => {
  const onClick = vi.fn()
  // It starts disabled on purpose: the listener given at mounting has to begin working once the
  // prop changes.
  const wrapper = mount(IconButton, { props: { disabled: true }, attrs: { onClick } })
  await wrapper.get('.icon').trigger('click')
  expect(onClick).not.toHaveBeenCalled()
  await wrapper.setProps({ disabled: false })
  await wrapper.get('.icon').trigger('click')
  expect(onClick).toHaveBeenCalledOnce()
  await wrapper.setProps({ disabled: true })
  await wrapper.trigger('click')
  // The count is still the one from the enabled click, so disabling again added none.
  expect(onClick).toHaveBeenCalledOnce()
})

test('a split label ends in its last word, whatever the name before holds', () => {
  // The name itself holds a blank and a digit, so splitting at the first blank or the first digit
  // would fail here.
  const options = [{ label: 'Vessla A4 0172', value: 'a' }]
  const label = select({ options, modelValue: 'a', labelSplit: true }).get('.box .label')
  expect(label.get('.second').text()).toBe('0172')
  expect(label.text()).toContain('Vessla A4')
})
