import { app, desktopCapturer, dialog, shell, systemPreferences } from 'electron'
import { isMac } from '../system'

const SETTINGS = 'x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture'

/** macOS lets an application see the screen only with the user's consent; asks for it where it is missing. */
export async function checkScreenPermission() {
  if (!isMac || systemPreferences.getMediaAccessStatus('screen') === 'granted') return true
  // The question would open behind the program that is in use.
  app.focus({ steal: true })
  const { response } = await dialog.showMessageBox({
    type: 'warning',
    title: '需要屏幕录制权限',
    message: '截图翻译需要屏幕录制权限',
    detail: '请在系统设置 > 隐私与安全性 > 屏幕录制 中授权Morvale翻译。',
    buttons: ['打开系统设置', '取消'],
    defaultId: 0,
    cancelId: 1,
  })
  if (response !== 0) return false
  // The settings list an application only once it has tried.
  await desktopCapturer
    .getSources({ types: ['screen'], thumbnailSize: { width: 1, height: 1 } })
    .catch(() => {})
  // They open over the main window, which comes back meanwhile.
  shell
    .openExternal(SETTINGS)
    .catch(error => console.error('[screenshot] The settings did not open:', error))
  return false
}
