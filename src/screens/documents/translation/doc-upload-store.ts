import { defineStore } from 'pinia'
import { ref } from 'vue'
import {
  type DocLangConfig,
  docTransGetLang,
  docTransUploadWithAbort,
} from '../../foundation/api/documents'
import { knownFileType } from '../../foundation/document-type'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { dataOf } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { useUploadQueue } from '../upload/upload-queue'

const CHINESE = 'zh'
const ENGLISH = 'en'

/** The documents to translate and their languages; uploads go on while other pages show. */
export const useDocUploadStore = defineStore('doc-upload', () => {
  const { globalLocaleMsg } = useI18nMessageGlobal()

  const langConfig = ref<DocLangConfig>({})
  const isLangConfigFailed = ref(false)
  /** Empty until the user chooses. */
  const srcLang = ref('')
  const targetLang = ref('')
  const isTranslateImg = ref(false)

  const queue = useUploadQueue({
    MAX_FILES: 5,
    MAX_SIZE_MB: 20,
    MAX_CONCURRENT: 2,
    timeout: 120_000,
    isAllowed: file => knownFileType(file) !== undefined,
    refusals: [
      ['type', 'docTranslate.uploadFormatLimit'],
      ['size', 'docTranslate.uploadSizeLimit'],
      ['name', 'docTranslate.uploadFileNameLengthLimit'],
      ['count', 'docTranslate.uploadCountLimit'],
    ],
    send: docTransUploadWithAbort,
  })

  async function getLangConifg() {
    isLangConfigFailed.value = false
    try {
      const languages = dataOf(await docTransGetLang())
      if (!languages) throw new Error('The service names no languages')
      langConfig.value = languages
    } catch (error) {
      isLangConfigFailed.value = Object.keys(langConfig.value).length === 0
      console.warn('The document languages did not load:', error)
      toast.error(globalLocaleMsg('docTranslate.getLangListFailed'))
    }
  }

  /** Choosing what the other side holds exchanges the two. */
  function setSrcLang(code: string) {
    if (code === targetLang.value) swapSrcTarget()
    else srcLang.value = code
  }

  function setTargetLang(code: string) {
    if (code === srcLang.value) swapSrcTarget()
    else targetLang.value = code
  }

  /** A side that has nothing to take over gets Chinese, or English beside Chinese. */
  function swapSrcTarget() {
    const [source, target] = [srcLang.value, targetLang.value]
    const otherThan = (code: string) => (code === CHINESE ? ENGLISH : CHINESE)
    srcLang.value = target || (source && otherThan(source))
    targetLang.value = source || otherThan(target)
  }

  return {
    ...queue,
    langConfig,
    isLangConfigFailed,
    srcLang,
    targetLang,
    isTranslateImg,
    getLangConifg,
    setSrcLang,
    setTargetLang,
    swapSrcTarget,
  }
})
