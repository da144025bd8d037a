import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { ShortcutAction, ShortcutRegistrationStatus, Shortcuts } from '@/shell/bridge/contract'
import { desktopBridge } from '../../foundation/bridge'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import { getDefaultShortcuts, SHORTCUT_ACTIONS } from './accelerators'

/** A burst of changes is saved once. */
const SAVE_DELAY = 300

/** The global shortcuts and the dialog that sets them. The shell registers what was last saved. */
export const useShortcutSettingsStore = defineStore('shortcut-settings', () => {
  const shell = desktopBridge?.shortcut

  const visible = ref(false)
  const shortcuts = ref(getDefaultShortcuts())
  const loaded = ref(false)
  const registrationStatus = ref<Partial<ShortcutRegistrationStatus['status']>>({})
  let loading: Promise<void> | undefined
  let delay: ReturnType<typeof setTimeout> | undefined

  /** Combinations that several actions share. */
  const conflicts = computed(() => {
    const users = new Map<string, ShortcutAction[]>()
    for (const action of SHORTCUT_ACTIONS) {
      const accelerator = shortcuts.value[action]
      if (accelerator) users.set(accelerator, [...(users.get(accelerator) ?? []), action])
    }
    return [...users].filter(([, actions]) => actions.length > 1)
  })

  const takeStatus = ({ status }: ShortcutRegistrationStatus) => {
    registrationStatus.value = status
  }
  shell?.onRegistrationResult(takeStatus)

  /** A combination that is in use can only be typed while the shell doesn't answer to it. */
  const setRecording = (isRecording: boolean) => shell?.setRecording(isRecording)
  // The page before this one may have gone while a field had the focus.
  setRecording(false)

  function load() {
    loading ??= read()
    return loading
  }

  async function read() {
    try {
      const stored: Shortcuts | undefined = (await shell?.getConfig())?.shortcuts
      shortcuts.value = { ...getDefaultShortcuts(), ...stored }
    } catch (error) {
      console.error('[shortcut] load config failed:', error)
    }
    loaded.value = true
  }

  async function save() {
    clearTimeout(delay)
    // Before that the defaults would replace what the user has set.
    await load()
    try {
      const result = await shell?.saveConfig({ version: 1, shortcuts: { ...shortcuts.value } })
      if (result && !result.ok) throw new Error(result.error)
    } catch (error) {
      console.error('[shortcut] save config failed:', error)
      toast.error(useI18nMessageGlobal().globalLocaleMsg('textTranslate.saveFailed'))
    }
  }

  function setShortcut(action: ShortcutAction, accelerator: string) {
    shortcuts.value[action] = accelerator
    // What the shell said of the former keys tells nothing about these.
    registrationStatus.value[action] = 'unset'
    clearTimeout(delay)
    delay = setTimeout(save, SAVE_DELAY)
  }

  /** The defaults are saved with the next change, or when the dialog closes. */
  async function resetToDefault() {
    shortcuts.value = getDefaultShortcuts()
    registrationStatus.value = {}
    try {
      const result = await shell?.resetConfig()
      if (result && !result.ok) console.error('[shortcut] reset config failed:', result.error)
    } catch (error) {
      console.error('[shortcut] reset config failed:', error)
    }
    // The field that was left for this has had the former keys registered again meanwhile.
    registrationStatus.value = {}
  }

  async function open() {
    visible.value = true
    await load()
    try {
      const status = await shell?.getRegistrationStatus()
      if (status) takeStatus(status)
    } catch (error) {
      console.error('[shortcut-dialog] getRegistrationStatus failed:', error)
    }
  }

  async function close() {
    setRecording(false)
    await save()
    visible.value = false
  }

  return {
    visible,
    shortcuts,
    loaded,
    registrationStatus,
    conflicts,
    load,
    setRecording,
    setShortcut,
    resetToDefault,
    open,
    close,
  }
})
