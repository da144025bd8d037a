import { useI18nMessageGlobal } from './locales'
import { toast } from './toast'

/** Copies a text and tells the user how it went; never fails towards the caller. */
export async function safeCopy(text: string) {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  if (text === '' || text === '\n') {
    toast.closeAll()
    toast.error(globalLocaleMsg('common.copyEmpty'))
    return
  }
  try {
    await copy(text)
    toast.closeAll()
    toast.success(globalLocaleMsg('common.copySuccess'))
  } catch (error) {
    const message = globalLocaleMsg('common.copyFailed')
    toast.closeAll()
    console.error(`${message}:`, error)
    toast.error(message)
  }
}

/** A page without the focus, or without the permission, is refused one way but not the next. */
async function copy(text: string) {
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    try {
      const item = new ClipboardItem({ 'text/plain': new Blob([text], { type: 'text/plain' }) })
      await navigator.clipboard.write([item])
    } catch {
      copyFromField(text)
    }
  }
}

function copyFromField(text: string) {
  const field = document.createElement('textarea')
  field.value = text
  field.style.position = 'fixed'
  field.style.left = '-9999px'
  document.body.append(field)
  try {
    field.select()
    if (!document.execCommand('copy')) throw new Error('The copy command was refused')
  } finally {
    field.remove()
  }
}
