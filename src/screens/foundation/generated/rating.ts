import { ref } from 'vue'
import { type TextFeedback, type TextRecordParams, textTranFeedback } from '../api/records'
import { showFailure } from '../failure'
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
  /** What a failed request goes back to. */
  let cacheLikeStatus: Rating = 'unset'
  let feedbackId = ''
  /** A late answer must not touch the rating of the next text. */
  let text = 0

  function show(rating: Rating) {
    cacheLikeStatus = likeStatus.value
    likeStatus.value = rating
    if (rating !== 'unset') report(rating)
  }

  /** Answers whether the service has taken the rating. */
  async function send(details: Partial<TextFeedback> = {}) {
    const own = text
    const sent = likeStatus.value
    const previous = cacheLikeStatus
    try {
      const reply = await textTranFeedback({
        feedbackId: feedbackId || null,
        deviceId: 'default',
        userId: user.userInfo?.userid,
        platform: 'web',
        industry: 'common',
        feedbackStatus: feedbackStatus[sent],
        feedbackType: '',
        feedback: '',
        suggestion: '',
        ...rated(),
        ...details,
      })
      const { feedbackId: id = feedbackId } = dataOf(reply) ?? {}
      if (own === text) feedbackId = id
      return true
    } catch {
      // The user may have given another one meanwhile.
      if (own === text && likeStatus.value === sent) likeStatus.value = previous
      showFailure()
      return false
    }
  }

  /** Gives the rating, or takes it back when it is given already. */
  function toggle(rating: 'like' | 'dislike') {
    show(likeStatus.value === rating ? 'unset' : rating)
    return send()
  }

  /** Another text is to be rated. */
  function clear() {
    text += 1
    likeStatus.value = 'unset'
    feedbackId = ''
  }

  return { likeStatus, show, send, toggle, clear }
}
