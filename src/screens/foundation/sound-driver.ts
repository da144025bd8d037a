import { desktopBridge } from './bridge'
import { isMac, useI18nMessageGlobal } from './locales'
import { toast } from './toast'

/**
 * On macOS the computer's sound comes through a virtual sound card; the system asks before it is
 * installed. Answers whether it is there.
 */
export async function installDriver() {
  if (!desktopBridge || !isMac()) return true
  const { recorder } = desktopBridge
  try {
    if ((await recorder.checkDriver())?.installed) return true
    toast.info(
      useI18nMessageGlobal().globalLocaleMsg('simultaneousInterpretation.audioPermissionTip'),
    )
    return (await recorder.installDriver())?.success === true
  } catch (error) {
    console.error('[si-page] The sound driver is not installed:', error)
    return false
  }
}
