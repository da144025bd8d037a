import { onCollectEvent } from '../../foundation/analytics'
import { useUserStore } from '../../foundation/user-store'

/** Tells the collector what the user did with a translated screenshot. */
export function reportScreenshot(id: string, fields: Record<string, unknown> = {}, mid = 'O001') {
  onCollectEvent({ mid, id, udmap: { user_id: useUserStore().userInfo?.userid, ...fields } })
}
