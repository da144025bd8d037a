import { watch } from 'vue'
import type { Feature } from '../app/features'
import { useUserStore } from '../foundation/user-store'
import { saveTerms } from './editor/open-editors'
import { useUnsentTerms } from './editor/unsent-terms'

export default {
  save: saveTerms,
  setup() {
    const user = useUserStore()
    watch(
      () => user.account,
      async account => {
        if (!account || useUnsentTerms().glossaries().length === 0) return
        const { sendUnsentTerms } = await import('./editor/send-unsent')
        await sendUnsentTerms()
      },
      { immediate: true },
    )
  },
} satisfies Feature
