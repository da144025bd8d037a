import { ref } from 'vue'
import { isStillThere } from '../../foundation/files'
import { useI18nMessage } from '../../foundation/locales'
import { toast } from '../../foundation/toast'

const TYPES = ['image/jpeg', 'image/png']
const MAX_SIZE = 2 * 1024 * 1024
const MAX_FILES = 9

export interface Picture {
  id: string
  file: File
  /** Address of the preview. */
  url: string
}

/** The pictures that a report takes along. */
export function usePictures() {
  const { localeMsg } = useI18nMessage()
  const pictures = ref<Picture[]>([])

  function add(files: Iterable<File>) {
    for (const file of files) {
      if (!TYPES.includes(file.type)) {
        toast.error(localeMsg('helpCenter.feedback.imgFormatWarn'))
      } else if (file.size > MAX_SIZE) {
        toast.error(localeMsg('helpCenter.feedback.imgSizeWarn', { size: '2' }))
      } else if (pictures.value.length >= MAX_FILES) {
        toast.warning(localeMsg('helpCenter.feedback.imgCountWarn', { count: `${MAX_FILES}` }))
      } else {
        pictures.value.push({ id: crypto.randomUUID(), file, url: URL.createObjectURL(file) })
      }
    }
  }

  function remove(picture: Picture) {
    URL.revokeObjectURL(picture.url)
    pictures.value = pictures.value.filter(({ id }) => id !== picture.id)
  }

  /** Takes out those that can't be sent any more, and answers whether all are still there. */
  async function check() {
    const answers = await Promise.all(pictures.value.map(({ file }) => isStillThere(file)))
    pictures.value.filter((_, place) => answers[place] === false).forEach(remove)
    return !answers.includes(false)
  }

  const clear = () => pictures.value.forEach(remove)
  const hasRoom = () => pictures.value.length < MAX_FILES

  return { pictures, add, remove, check, clear, hasRoom }
}
