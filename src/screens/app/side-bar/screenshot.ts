import type { CaptureOptions } from '@/shell/bridge/contract'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { desktopBridge } from '../../foundation/bridge'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { isSignedIn } from '../../foundation/signed-in'
import { toast } from '../../foundation/toast'

/** Starts a screenshot translation, after the login when nobody is signed in. */
export async function startScreenshotTranslation(options?: CaptureOptions) {
  if (await isSignedIn()) return capture(options)
  desktopBridge?.app.focusMainWindow()
  useAuthDialog().open({ onLoginSuccess: () => void capture(options) })
}

async function capture(options?: CaptureOptions) {
  if (!desktopBridge) return
  const { app, screenshot } = desktopBridge
  try {
    await screenshot.hideMainForCapture(options)
    await screenshot.start()
  } catch (error) {
    console.error('The capture did not start:', error)
    // It may have been asked for from another application, where nobody would read this.
    app.focusMainWindow()
    toast.error(useI18nMessageGlobal().globalLocaleMsg('common.systemErrorWarn'))
  }
}
