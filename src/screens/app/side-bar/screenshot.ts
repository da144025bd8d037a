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
  const { screenshot } = desktopBridge
  try {
    await screenshot.hideMainForCapture(options)
    const result = await screenshot.start()
    // The window hid for the capture; without one nothing else would bring it back.
    if (!result.ok && result.reason !== 'already-active') screenshot.close()
  } catch (error) {
    console.error('The capture did not start:', error)
    screenshot.close()
    toast.error(useI18nMessageGlobal().globalLocaleMsg('common.systemErrorWarn'))
  }
}
