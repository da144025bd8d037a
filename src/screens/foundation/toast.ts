import type { ElMessage } from 'element-plus'

export interface ToastOptions {
  /** Milliseconds; 3000 by default. */
  duration?: number
  /** Layer to show the message in, for one that must stand above a dialog. */
  zIndex?: number
}

type ToastType = 'success' | 'error' | 'warning'

let loading: Promise<typeof ElMessage> | undefined

/** The component is loaded with the first message, so that no page waits for it at its start. */
function loadMessage() {
  loading ??= import('./toast-message').then(component => component.ElMessage)
  return loading
}

async function show(type: ToastType, message: string, options: ToastOptions = {}) {
  const Message = await loadMessage()
  Message({ type, message, grouping: true, duration: 3000, ...options })
}

/** Short messages at the top of the window; equal ones shown together merge into one. */
export const toast = {
  success: (text: string, options?: ToastOptions) => void show('success', text, options),
  error: (text: string, options?: ToastOptions) => void show('error', text, options),
  warning: (text: string, options?: ToastOptions) => void show('warning', text, options),
  /** Messages asked for before this call go away, those asked for later stay. */
  closeAll: () => void loading?.then(Message => Message.closeAll()),
}
