import type { ElMessage } from 'element-plus'
import { nextTick, type VNode } from 'vue'

export interface ToastOptions {
  /** Milliseconds; 3000 by default. */
  duration?: number
  /** Layer to show the message in, for one that must stand above a dialog. */
  zIndex?: number
  /** Pixels below the top of the window. */
  offset?: number
  showClose?: boolean
  /** Whether an equal one that is shown already does for both. */
  grouping?: boolean
}

/** For a loss that nobody may miss: the window may be out of sight when it is told. */
export const untilClosed: ToastOptions = {
  duration: 0,
  showClose: true,
  grouping: false,
  // On Windows the title bar would take the click.
  offset: 48,
}

/** A text, or a function that draws more than that; the same one again merges like equal texts do. */
type ToastContent = string | (() => VNode)

type ToastType = 'success' | 'error' | 'warning' | 'info'

let ready: Promise<typeof ElMessage> | undefined

/** Those that go away by themselves. */
const passing = new Set<{ close(): void }>()

/** The component is loaded with the first message, so that no page waits for it at its start. */
function show(type: ToastType, message: ToastContent, options: ToastOptions = {}) {
  ready ??= import('./toast-message').then(component => component.ElMessage)
  const shown = ready.then(Message => {
    const onClose = () => passing.delete(handler)
    const handler = Message({ type, message, grouping: true, duration: 3000, onClose, ...options })
    if (options.duration !== 0) passing.add(handler)
    return handler
  })
  return { close: () => end(async () => (await shown).close()) }
}

/** A closing message swallows an equal new one until it has begun to fade, so the next one waits. */
function end(close: (Message: typeof ElMessage) => unknown) {
  ready = ready?.then(async Message => {
    await close(Message)
    await nextTick()
    return Message
  })
}

/** Short messages at the top of the window; equal ones shown together merge into one. */
export const toast = {
  success: (content: ToastContent, options?: ToastOptions) => show('success', content, options),
  error: (content: ToastContent, options?: ToastOptions) => show('error', content, options),
  warning: (content: ToastContent, options?: ToastOptions) => show('warning', content, options),
  info: (content: ToastContent, options?: ToastOptions) => show('info', content, options),
  /** Messages asked for before this call go away, those asked for later stay; so does what is told until closed. */
  closeAll() {
    end(() => {
      for (const { close } of passing) close()
    })
  },
  /** Takes away what is told until closed, too. */
  clear: () => end(Message => Message.closeAll()),
}
