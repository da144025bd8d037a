/*
 * Ties the instant answers to the app: tells whether they are busy, ends them on request and
 * clears them along with the user's belongings.
 */
import type { Feature } from '../app/features'
import { REALTIME_TASK_IDS } from '../app/takeover'
import { forgetWithUser } from '../foundation/belongings'
import { useTazuStore } from './tazu-store'

export default {
  setup() {
    const tazu = useTazuStore()
    forgetWithUser(() => {
      void tazu.stopRecording()
      tazu.reset()
    })
  },
  task: {
    id: REALTIME_TASK_IDS.TA_ZU,
    state() {
      const { isLive, isStarting, isConfirming } = useTazuStore()
      return isLive || isStarting || isConfirming ? 'active' : 'idle'
    },
    async stop(reason) {
      const tazu = useTazuStore()
      tazu.abortSteps()
      // Read before the stop, which sets the store's isLive to false; afterwards no session would
      // seem to have been there to announce.
      const { isLive } = tazu
      if (!(await tazu.stopRecording())) throw new Error('The instant answers do not end')
      if (isLive && reason === 'user') void tazu.announceEnd()
      // Once signed out, nobody would be told any more.
      if (isLive && reason === 'logout') await tazu.announceEnd()
      // The framework stays at hand for the next session.
      if (reason === 'user') tazu.currentView = 'prepare'
    },
  },
} satisfies Feature
