import { defineStore } from 'pinia'
import { ref } from 'vue'

export interface AuthDialogOptions {
  onLoginSuccess?: () => void
  /** Runs when the dialog is closed without a sign-in. */
  onClose?: () => void
}

/** The request for the login dialog: whoever needs a signed-in user opens it and says what follows. */
export const useAuthDialog = defineStore('authDialog', () => {
  const visible = ref(false)
  let request: AuthDialogOptions = {}

  function open(options: AuthDialogOptions = {}) {
    request = options
    visible.value = true
  }

  function end(callback?: () => void) {
    try {
      callback?.()
    } finally {
      visible.value = false
      request = {}
    }
  }

  const close = () => end(request.onClose)
  const triggerLoginSuccess = () => end(request.onLoginSuccess)

  return { visible, open, close, triggerLoginSuccess }
})
