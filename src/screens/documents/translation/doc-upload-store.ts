import { defineStore } from 'pinia'
import { ref, toRefs } from 'vue'
import {
  type DocLanguages,
  docTransGetLang,
  docTransUploadWithAbort,
} from '../../foundation/api/documents'
import { getFileType, knownFileType } from '../../foundation/document-type'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import type { PickedFile } from '../upload/picked-file'
import { MAX_NAME_LENGTH, useUploadQueue } from '../upload/upload-queue'

const SUCCESS = '000000'
const TIMEOUT = 120_000
const CHINESE = 'zh'
const ENGLISH = 'en'

/** The documents to translate and their languages; uploads go on while other pages show. */
export const useDocUploadStore = defineStore('doc-upload', () => {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const text = (key: string, values = {}) => globalLocaleMsg(`docTranslate.${key}`, values)

  const langConfig = ref<DocLanguages>({})
  /** Empty until the user chooses. */
  const srcLang = ref('')
  const targetLang = ref('')
  const isTranslateImg = ref(false)

  const { state, ...queue } = useUploadQueue({
    MAX_FILES: 5,
    MAX_SIZE_MB: 20,
    MAX_CONCURRENT: 2,
    isAllowed: file => knownFileType(file) !== undefined,
    refusals: [
      ['type', () => ({ type: 'error', message: text('uploadFormatLimit') })],
      ['size', () => ({ type: 'error', message: text('uploadSizeLimit', { size: 20 }) })],
      [
        'name',
        () => ({
          type: 'error',
          message: text('uploadFileNameLengthLimit', { max_name_length: MAX_NAME_LENGTH }),
        }),
      ],
      ['count', () => ({ type: 'warning', message: text('uploadCountLimit', { count: 5 }) })],
    ],
    send(file: PickedFile, options) {
      const form = new FormData()
      form.append('file', file.content, file.name)
      form.append('fileType', getFileType(file))
      return docTransUploadWithAbort(form, { ...options, timeout: TIMEOUT })
    },
    read: ({ pageCount, recordId }) => ({ page: pageCount, recordId }),
  })

  async function getLangConifg() {
    try {
      const { code, data } = await docTransGetLang()
      if (code !== SUCCESS || !data) throw new Error(`No languages: ${code}`)
      langConfig.value = data
    } catch (error) {
      console.warn('The document languages did not load:', error)
      toast.error(text('getLangListFailed'))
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
    ...toRefs(state),
    ...queue,
    langConfig,
    srcLang,
    targetLang,
    isTranslateImg,
    getLangConifg,
    setSrcLang,
    setTargetLang,
    swapSrcTarget,
  }
})
