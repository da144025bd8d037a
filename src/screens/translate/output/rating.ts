/*
 * Shows a rating at once and sends it to the service separately. show has to run before send,
 * because send posts the status that show has set and goes back to the one that show remembered. A
 * change of text, languages or login clears the rating and makes answers still on their way count
 * as outdated.
 */
import { ref, watch } from 'vue'
import { SUCCESS } from '@/common/platform-frame'
import { type TextFeedback, textTranFeedback } from '../../foundation/api/records'
import { showNetworkError } from '../../foundation/platform'
import { useUserStore } from '../../foundation/user-store'
import { useLangSelectionStore } from '../services/lang-selection-store'
import { describeTranslation, reportTranslationEvent } from '../services/report'
import { useTextContentStore } from '../services/text-content-store'

type Rating = 'unset' | 'like' | 'dislike'

const feedbackStatus = { unset: 0, like: 1, dislike: 2 } as const

/** The user's rating of the shown translation; a new translation starts without one. */
export function useRating() {
  const content = useTextContentStore()
  const languages = useLangSelectionStore()
  const user = useUserStore()

  const likeStatus = ref<Rating>('unset')
  /** What a failed request goes back to. */
  let cacheLikeStatus: Rating = 'unset'
  let feedbackId = ''
  /** A late answer must not touch the rating of the next translation. */
  let translation = 0

  function show(rating: Rating) {
    cacheLikeStatus = likeStatus.value
    likeStatus.value = rating
    if (rating === 'unset') return
    reportTranslationEvent(`click_${rating}`, describeTranslation(content.getRecordParams()))
  }

  /** Answers whether the service has taken the rating. */
  async function send(details: Partial<TextFeedback> = {}) {
    // Both are taken before the request, as they can change while it runs. If translation goes
    // from 4 to 5 meanwhile, the answer to 4 neither stores its id nor rolls the rating back.
    const own = translation
    const previous = cacheLikeStatus
    try {
      // The first rating goes without an id; later ones carry the id the service returned. The
      // details come last, so they replace the empty defaults.
      const { code, data } = await textTranFeedback({
        feedbackId: feedbackId || null,
        deviceId: 'default',
        userId: user.userInfo?.userid,
        platform: 'web',
        industry: 'common',
        ...content.getRecordParams(),
        feedbackStatus: feedbackStatus[likeStatus.value],
        feedbackType: '',
        feedback: '',
        suggestion: '',
        ...details,
      })
      if (code !== SUCCESS) throw new Error(`The rating was refused: ${code}`)
      // An answer without an id leaves the known one in place.
      if (own === translation) feedbackId = data?.feedbackId ?? feedbackId
      return true
    } catch {
      if (own === translation) likeStatus.value = previous
      showNetworkError()
      return false
    }
  }

  watch(
    [
      () => content.srcText,
      () => languages.srcLang,
      () => languages.targetLang,
      () => user.isLoggedIn,
    ],
    () => {
      translation += 1
      likeStatus.value = 'unset'
      feedbackId = ''
    },
  )

  return { likeStatus, show, send }
}
