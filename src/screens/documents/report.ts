import { onCollectEvent } from '../foundation/analytics'
import { useUserStore } from '../foundation/user-store'

/** Tells the collector what the user did: "C002" is the translation of documents, "K001" the PDF tools. */
export const reporter =
  (mid: 'C002' | 'K001') =>
  (id: string, fields: Record<string, unknown> = {}) =>
    onCollectEvent({ mid, id, udmap: { user_id: useUserStore().userInfo?.userid, ...fields } })
