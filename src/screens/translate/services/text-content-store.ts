import { defineStore } from 'pinia'
import { computed, nextTick, onScopeDispose, ref, watch } from 'vue'
import type { TextContentSnapshot, TextTranRecord } from '@/shell/bridge/contract'
import type { TextRecordParams } from '../../foundation/api/records'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { forgetWithUser } from '../../foundation/belongings'
import { showFailure } from '../../foundation/failure'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { store } from '../../foundation/storage'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { countTranslation, dismissSignInPrompt } from './daily-translations'
import { AUTO_LANG, useLangConfigStore } from './lang-config-store'
import { CHINESE, ENGLISH, useLangSelectionStore } from './lang-selection-store'
import { createLanguageDetection } from './language-detection'
import { useTextTranRecordStore } from './text-record-store'
import { useTranslationStyleStore } from './translation-style-store'
import { createTranslator, type TranslateModel, type TranslationJob } from './translator'

const DEBOUNCE = 1000
const MODEL_KEY = 'text-translate-model'

/** The text translation of a window: translates what is typed once the typing pauses. */
export const useTextContentStore = defineStore('text-tran-text-content', () => {
  const catalogue = useLangConfigStore()
  const languages = useLangSelectionStore()
  const records = useTextTranRecordStore()
  const style = useTranslationStyleStore()
  const user = useUserStore()
  const authDialog = useAuthDialog()
  const { globalLocaleMsg } = useI18nMessageGlobal()

  const srcText = ref('')
  const targetText = ref('')
  const isTranslating = ref(false)
  const translateModel = ref<TranslateModel>(
    localStorage.getItem(MODEL_KEY) === 'normal' ? 'normal' : 'llm',
  )

  /** How many are putting texts in place that must not be translated. */
  const restorers = ref(0)
  const isRestoring = computed(() => restorers.value > 0)

  /** The shown translation with what it was made from: that is not the text on the page while the user types on. */
  let shown: TextRecordParams | undefined

  let debounceTimer: ReturnType<typeof setTimeout> | undefined
  /** The text that was sent last. */
  let runText = ''

  /** The engine changed the languages by itself: the run that follows is not one more of the user's. */
  let isOwnRetry = false
  /** The run follows such a change: it doesn't change them back. */
  let isLastTry = false

  /** What is shown comes from the popup, and nothing has been done with it here since. */
  let isMirror = false
  let mirrored = ''

  /** Stores the translation that runs, although another text may have taken the page since. */
  let saveRecord = records.holdRecord()

  /** Tells the work that ends late whether the page has moved on since. */
  let latestRun = 0

  // --- runs

  function askForRun() {
    isMirror = false
    clearTimeout(debounceTimer)
    debounceTimer = setTimeout(run, DEBOUNCE)
  }

  function run() {
    const text = srcText.value
    runText = text
    isTranslating.value = true
    endRequests()
    if (text.trim() === '') {
      clearStatus()
      targetText.value = ''
      return
    }
    if (!navigator.onLine) {
      clearStatus()
      fail()
      return
    }
    if (!user.isLoggedIn && !isOwnRetry && countTranslation() && !authDialog.visible) {
      authDialog.open({ onClose: dismissSignInPrompt })
    }
    isLastTry = isOwnRetry
    isOwnRetry = false
    saveRecord = records.holdRecord()
    if (languages.srcLang === AUTO_LANG) return translate(text)
    languages.updateUnAutoDetectedSrcLang('')
    detection.detect(text)
  }

  function translate(text: string, source = languages.srcLang) {
    const { srcLang, targetLang: target } = languages
    const relation = catalogue.srcToTargetMap
      .get(srcLang)
      ?.find(({ targetLangCode }) => targetLangCode === target)
    return translator.translate({
      text,
      source,
      target,
      model: translateModel.value,
      supportsLLM: srcLang === AUTO_LANG || relation?.supportLLM === '1',
      styleInstruction: style.styleInstruction,
      enterpriseId: user.workspace?.enterpriseId,
    })
  }

  function endRequests() {
    latestRun += 1
    translator.cancel()
    detection.cancel()
  }

  function clearStatus() {
    isMirror = false
    clearTimeout(debounceTimer)
    endRequests()
    isOwnRetry = false
    isTranslating.value = false
  }

  function stopBusy() {
    isTranslating.value = false
  }

  /** What is shown stays only beside the text that it was made from, and under its own language. */
  function endInFailure() {
    stopBusy()
    if (shown?.srcText !== runText || shown.targetLang !== languages.targetLang)
      targetText.value = ''
  }

  function fail() {
    endInFailure()
    showFailure()
  }

  // --- what the services answer

  const detection = createLanguageDetection({
    onDetected([detected], text) {
      const { srcLang, targetLang } = languages
      if (!detected) {
        translate(text, targetLang === CHINESE ? ENGLISH : CHINESE)
        return
      }
      translate(text)
      if (detected === srcLang) return
      languages.updateUnAutoDetectedSrcLang(detected)
      stopBusy()
    },
    onFailure: fail,
  })

  const translator = createTranslator({
    onLanguages([detected], job) {
      if (job.source !== AUTO_LANG || !detected) return true
      if (!catalogue.srcToTargetMap.has(detected)) {
        fail()
        return false
      }
      if (detected === job.target && isLastTry) return true
      isOwnRetry = detected === job.target
      languages.updateAutoDetectedSrcLang(detected)
      return !isOwnRetry
    },
    onText(text, job) {
      targetText.value = text
      shown = paramsOf(job, text)
    },
    async onFinished(text, job) {
      const ownRun = latestRun
      await saveRecord(paramsOf(job, text))
      if (ownRun === latestRun) stopBusy()
    },
    onFailure(reason) {
      endInFailure()
      if (reason === 'network') return showFailure()
      if (reason === 'sensitive') targetText.value = ''
      const message = reason === 'sensitive' ? 'sensitiveError' : 'langNotSupport'
      toast.error(globalLocaleMsg(`textTranslate.${message}`))
    },
    onFallback() {
      isTranslating.value = true
    },
    onInterrupted: stopBusy,
  })

  // --- records

  function paramsOf(
    { text, target }: Pick<TranslationJob, 'text' | 'target'>,
    targetText: string,
  ): TextRecordParams {
    const { srcLang, autoDetectedSrcLang: detected } = languages
    return {
      srcLang: [srcLang],
      recogLangs: srcLang === AUTO_LANG && detected ? [detected] : null,
      targetLang: target,
      srcText: text,
      targetText,
    }
  }

  /** The shown translation with the text and the languages that it belongs to. */
  function getRecordParams(): TextRecordParams {
    if (targetText.value && shown?.targetText === targetText.value) return shown
    return paramsOf({ text: srcText.value, target: languages.targetLang }, targetText.value)
  }

  /** Shows another wording of the translation, which still belongs to the text that was translated. */
  function replaceTranslation(wording: string) {
    isMirror = false
    shown = { ...getRecordParams(), targetText: wording }
    targetText.value = wording
    return shown
  }

  /** Keeps the engine from translating what is put in place until the returned function has run. */
  function holdRestoring() {
    restorers.value += 1
    return () => {
      restorers.value -= 1
    }
  }

  function restoreRecord(record: TextTranRecord) {
    const release = holdRestoring()
    clearStatus()
    const { srcLang, recogLangs, targetLang } = record
    srcText.value = record.srcText
    targetText.value = record.targetText
    shown = {
      srcLang: [srcLang],
      recogLangs,
      targetLang,
      srcText: record.srcText,
      targetText: record.targetText,
    }
    languages.restoreRecord(record)
    void nextTick(release)
  }

  /**
   * Shows what the popup translates, in place of this engine's own work. Once the user has gone on here
   * since the popup's text came, its later words are of no interest.
   */
  function mirror(text: TextContentSnapshot) {
    translateModel.value = text.translateModel
    const isNew = text.srcText !== mirrored
    mirrored = text.srcText
    if (!isNew && !isMirror) return
    const release = holdRestoring()
    if (text.srcText !== srcText.value) {
      clearStatus()
      records.startNewRecord()
      shown = undefined
    }
    isMirror = true
    srcText.value = text.srcText
    targetText.value = text.targetText
    isTranslating.value = text.isTranslating
    void nextTick(release)
  }

  // --- what the user does

  function changeSrcText(text = '') {
    srcText.value = text
  }

  function clearSrcText() {
    srcText.value = ''
  }

  function resetText() {
    srcText.value = ''
    targetText.value = ''
  }

  function changeTransModel(model: TranslateModel) {
    translateModel.value = model
    store(MODEL_KEY, model)
  }

  watch(srcText, text => {
    if (isRestoring.value) return
    if (text) {
      isOwnRetry = false
      return askForRun()
    }
    clearStatus()
    languages.updateAutoDetectedSrcLang('')
    languages.updateUnAutoDetectedSrcLang('')
    resetText()
    records.startNewRecord()
  })

  watch([() => languages.srcLang, () => languages.targetLang], () => {
    if (isRestoring.value) return
    records.startNewRecord()
    if (srcText.value) {
      endRequests()
      askForRun()
    } else {
      clearStatus()
      resetText()
    }
  })

  forgetWithUser(() => {
    clearStatus()
    resetText()
    languages.reset()
  })

  onScopeDispose(() => {
    clearStatus()
    translator.close()
    detection.close()
  })

  return {
    srcText,
    targetText,
    isTranslating,
    isRestoring,
    translateModel,
    changeSrcText,
    clearSrcText,
    resetText,
    changeTransModel,
    restoreRecord,
    holdRestoring,
    mirror,
    isMirror: () => isMirror,
    getRecordParams,
    replaceTranslation,
    stopTextTranslate: clearStatus,
    closeTextTransWs: translator.close,
    closeLangDetectWs: detection.close,
    clearTextTransTimeoutCheck: translator.cancel,
  }
})
