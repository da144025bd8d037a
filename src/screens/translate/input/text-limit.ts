import { computed, h } from 'vue'
import { useI18nMessage } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import { useUserStore } from '../../foundation/user-store'
import { useTextContentStore } from '../services/text-content-store'
import LoginTip from './LoginTip.vue'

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

  return { textCountLimit, longestText, warnOfLimit }
}
