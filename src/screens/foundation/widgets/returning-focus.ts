import { nextTick, onBeforeUnmount, type Ref, watch } from 'vue'

interface Options {
  /** The panel takes the focus when it appears. */
  takes?: boolean
  /** Where the focus goes, if not to what had it before the panel appeared. */
  opener?: () => HTMLElement | null | undefined
}

/** Who was inside a panel when it goes away continues at what opened it. */
export function useReturningFocus(
  panel: Readonly<Ref<HTMLElement | null>>,
  { takes = false, opener }: Options = {},
) {
  let before: Element | null = null

  async function leave(gone: HTMLElement | null) {
    if (!gone?.contains(document.activeElement)) return
    await nextTick()
    // Something else may have taken it on purpose.
    if (document.activeElement !== document.body) return
    const target = opener?.() ?? before
    if (target instanceof HTMLElement) target.focus({ preventScroll: true })
  }

  // Synchronously, since the panel and its focus are still there when the reference is cleared.
  watch(
    panel,
    (shown, gone) => {
      if (!shown) return void leave(gone)
      before = document.activeElement
      if (takes) shown.focus({ preventScroll: true })
    },
    { flush: 'sync' },
  )
  // A component that goes away as a whole watches nothing any more by then.
  onBeforeUnmount(() => leave(panel.value))
}
