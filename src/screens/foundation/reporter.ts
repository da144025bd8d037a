import { onCollectEvent } from './analytics'
import { useUserStore } from './user-store'

/** Tells the collector what the user did in the module that it knows by this code. */
export const reporter =
  (mid: string) =>
  (id: string, fields: Record<string, unknown> = {}) =>
    onCollectEvent({ mid, id, udmap: { user_id: useUserStore().userInfo?.userid, ...fields } })
