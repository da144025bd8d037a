import { type Ref, watch } from 'vue'
import { useTextContentStore } from '../services/text-content-store'

/** Keeps the end of a translation in view while it grows, and of what shows and grows in its place. */
export function followStream(
  container: Readonly<Ref<HTMLElement | null>>,
  growing: () => string | undefined = () => '',
) {
  const content = useTextContentStore()

  /** Scrolls with the next frame: asking for the height earlier would lay the page out twice. */
  function showEnd() {
    requestAnimationFrame(() => container.value?.scrollTo({ top: container.value.scrollHeight }))
  }

  watch(
    () => content.targetText,
    () => {
      if (content.translateModel === 'llm' && content.isTranslating) showEnd()
    },
  )
  watch(growing, text => text && showEnd())
}
