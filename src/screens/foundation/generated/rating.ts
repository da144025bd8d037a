import { ref } from 'vue'
import { createQueue } from '@/common/queue'
import { type TextFeedback, type TextRecordParams, textTranFeedback } from '../api/records'
import { holdLogin } from '../belongings'
import { showRequestFailure } from '../failure'
import { dataOf } from '../request'
import { useUserStore } from '../user-store'

type Rating = 'unset' | 'like' | 'dislike'

const feedbackStatus = { unset: 0, like: 1, dislike: 2 } as const

/** The user's rating of a translation, or of what the AI made of it. */
export function useRating(
  rated: () => TextRecordParams & Partial<TextFeedback>,
  report: (rating: 'like' | 'dislike') => void = () => {},
) {
  const user = useUserStore()

  const likeStatus = ref<Rating>('unset')
  /** What the service has taken, to which a failed request goes back. The next text has its own. */
  let taken = { feedbackId: '', cacheLikeStatus: 'unset' as Rating }
  /** The rating on screen with the text that it was given to: when its reasons come, another one may be there. */
  let given: { rating: Rating; own: typeof taken; text: ReturnType<typeof rated> }
  const inTurn = createQueue()

  function show(rating: Rating) {
    likeStatus.value = rating
    given = { rating, own: taken, text: rated() }
    if (rating !== 'unset') report(rating)
  }

  /** Answers whether the service has taken the rating. */
  function send(details: Partial<TextFeedback> = {}) {
    const { rating, own, text } = given
    const isSameLogin = holdLogin()
    const feedback = {
      deviceId: 'default',
      userId: user.userInfo?.userid,
      platform: 'web',
      industry: 'common',
      feedbackStatus: feedbackStatus[rating],
      feedbackType: '',
      feedback: '',
      suggestion: '',
      ...text,
      ...details,
    } as const
    // A change of the rating names the first one, and must not arrive before it.
    return inTurn(async () => {
      if (!isSameLogin()) return false
      try {
        const reply = await textTranFeedback({ feedbackId: own.feedbackId || null, ...feedback })
        own.feedbackId = dataOf(reply)?.feedbackId ?? own.feedbackId
        own.cacheLikeStatus = rating
        return true
      } catch (error) {
        // The user may have given another one meanwhile.
        if (own === taken && likeStatus.value === rating) likeStatus.value = own.cacheLikeStatus
        showRequestFailure(error)
        return false
      }
    })
  }

  /** Gives the rating, or takes it back when it is given already. */
  function toggle(rating: 'like' | 'dislike') {
    show(likeStatus.value === rating ? 'unset' : rating)
    return send()
  }

  /** Another text is to be rated. */
  function clear() {
    taken = { feedbackId: '', cacheLikeStatus: 'unset' }
    likeStatus.value = 'unset'
  }

  return { likeStatus, show, send, toggle, clear }
}
