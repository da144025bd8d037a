import { onCollectEvent } from '../foundation/analytics'
import { useUserStore } from '../foundation/user-store'

/** Tells the collector what the user did with the instant answers. */
export const reportTazu = (id: string, fields: Record<string, string> = {}) =>
  onCollectEvent({
    mid: 'N001',
    id,
    udmap: { user_id: useUserStore().userInfo?.userid, ...fields },
  })
