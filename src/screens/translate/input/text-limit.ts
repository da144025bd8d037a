import { computed, h, type Ref } from 'vue'
import { useI18nMessage } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { useTextContentStore } from '../services/text-content-store'
import LoginTip from './LoginTip.vue'
import { repeatHistoryStep, trimArea } from './plain-text-area'

/** The same function each time, so that a tip on screen stays the only one. */
const drawLoginTip = () => h(LoginTip)

/** How long a text may be, and what tells the user that it has grown too long. */
export function useTextLimit() {
  const { localeMsg } = useI18nMessage()
  const user = useUserStore()
  const content = useTextContentStore()
  const textCountLimit = computed(() => (user.isLoggedIn ? 3500 : 1000))
  /** A text that was written with a login stays whole when the login runs out; it only can't grow. */
  const longestText = computed(() => Math.max(textCountLimit.value, content.srcText.length))

  function warnOfLimit() {
    if (user.isLoggedIn) toast.warning(localeMsg('textTranslate.countLimitWarn'))
    else toast.warning(drawLoginTip)
  }

  /** Takes back what has made the text too long. */
  function settleOverflow(area: Readonly<Ref<HTMLTextAreaElement | null>>, event?: Event) {
    const { inputType = '' } = (event ?? {}) as Partial<InputEvent>
    // The field takes no command while it reports one.
    setTimeout(() => {
      if (!area.value) return
      if (inputType.startsWith('history')) return repeatHistoryStep(area.value, inputType)
      warnOfLimit()
      trimArea(area.value, longestText.value)
    })
  }

  return { textCountLimit, longestText, warnOfLimit, settleOverflow }
}
