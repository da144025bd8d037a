import { onCollectEvent } from '../foundation/analytics'
import { useUserStore } from '../foundation/user-store'

/** "O001" is AI interpretation, "P001" the user's devices. */
export const trackAiSimulEvent = (
  mid: 'O001' | 'P001',
  id: string,
  fields: Record<string, unknown> = {},
) => onCollectEvent({ mid, id, udmap: { user_id: useUserStore().userInfo?.userid, ...fields } })
