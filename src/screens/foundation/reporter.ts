import { onCollectEvent } from './analytics'
import { useUserStore } from './user-store'

/**
 * Tells the collector what the user did: "C002" is the translation of documents, "J001" the
 * terminology database, "K001" the PDF tools.
 */
export const reporter =
  (mid: 'C002' | 'J001' | 'K001') =>
  (id: string, fields: Record<string, unknown> = {}) =>
    onCollectEvent({ mid, id, udmap: { user_id: useUserStore().userInfo?.userid, ...fields } })
