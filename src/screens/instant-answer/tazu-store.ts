import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { TazuLanguage } from '@/shell/bridge/contract'
import { store } from '../foundation/storage'
import { type RecordingOptions, useAnswerSession } from './answer-session'
import { usePreparation } from './preparation'

const STORAGE_KEY_LANGUAGE = 'tazu:language'

const storedLanguage = (): TazuLanguage =>
  localStorage.getItem(STORAGE_KEY_LANGUAGE) === 'en' ? 'en' : 'zh'

/** The instant answers of the main window. A session goes on while another page is shown. */
export const useTazuStore = defineStore('ta-zu', () => {
  const currentView = ref<'entry' | 'prepare' | 'answer' | 'history'>('entry')
  /** The language in which the service answers. */
  const currentLanguage = ref(storedLanguage())
  /** What the user tells of the coming talk. */
  const inputText = ref('')
  const preparation = usePreparation()
  const { resetSession, ...session } = useAnswerSession(preparation.profileId)

  function setLanguage(language: TazuLanguage) {
    currentLanguage.value = language
    store(STORAGE_KEY_LANGUAGE, language)
    if (session.isLive.value) void session.changeLanguage(language)
  }

  async function startRecording(options: RecordingOptions) {
    const hasStarted = await session.startRecording(options)
    // The user may have chosen another one while the session was being made.
    if (hasStarted && currentLanguage.value !== options.language)
      void session.changeLanguage(currentLanguage.value)
    return hasStarted
  }

  /** Back to the beginning; a running session is to be stopped first. */
  function reset({ keepEntry = false } = {}) {
    resetSession()
    preparation.resetPrepareState()
    if (!keepEntry) inputText.value = ''
    currentView.value = 'entry'
  }

  return {
    currentView,
    currentLanguage,
    inputText,
    ...preparation,
    ...session,
    startRecording,
    setLanguage,
    reset,
  }
})
