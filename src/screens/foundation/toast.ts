import type { ElMessage } from 'element-plus'
import type { VNode } from 'vue'

export interface ToastOptions {
  /** Milliseconds; 3000 by default. */
  duration?: number
  /** Layer to show the message in, for one that must stand above a dialog. */
  zIndex?: number
  customClass?: string
}

/** A text, or a function that draws more than that; the same one again merges like equal texts do. */
type ToastContent = string | (() => VNode)

type ToastType = 'success' | 'error' | 'warning'

let loading: Promise<typeof ElMessage> | undefined

/** The component is loaded with the first message, so that no page waits for it at its start. */
function loadMessage() {
  loading ??= import('./toast-message').then(component => component.ElMessage)
  return loading
}

function show(type: ToastType, message: ToastContent, options: ToastOptions = {}) {
  const shown = loadMessage().then(Message =>
    Message({ type, message, grouping: true, duration: 3000, ...options }),
  )
  return { close: () => void shown.then(handler => handler.close()) }
}

/** Short messages at the top of the window; equal ones shown together merge into one. */
export const toast = {
  success: (content: ToastContent, options?: ToastOptions) => show('success', content, options),
  error: (content: ToastContent, options?: ToastOptions) => show('error', content, options),
  warning: (content: ToastContent, options?: ToastOptions) => show('warning', content, options),
  /** Messages asked for before this call go away, those asked for later stay. */
  closeAll: () => void loading?.then(Message => Message.closeAll()),
}
