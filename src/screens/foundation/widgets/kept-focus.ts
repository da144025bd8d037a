import { type Ref, type WatchSource, watch } from 'vue'

/** Where a change takes away the control that had the focus, it goes on at the one that `next` names. */
export function useKeptFocus(
  area: Readonly<Ref<HTMLElement | null>>,
  change: WatchSource,
  next: string,
) {
  let hadFocus = false
  watch(change, () => {
    hadFocus = area.value?.contains(document.activeElement) ?? false
  })
  watch(
    change,
    () => {
      if (!hadFocus || document.activeElement !== document.body) return
      area.value?.querySelector<HTMLElement>(next)?.focus({ preventScroll: true })
    },
    { flush: 'post' },
  )
}
