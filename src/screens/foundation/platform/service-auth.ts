import { buildEnv } from '@/common/build-env'
import type { ServiceAuth } from '@/shell/bridge/contract'
import { useUserStore } from '../user-store'

/** The credentials for the shell's own sockets to the platform, as the login stands now. */
export function buildServiceAuth(): ServiceAuth {
  const { userInfo, session } = useUserStore()
  return {
    appid: buildEnv.AI_PLATFORM_APPID,
    bizid: buildEnv.AI_PLATFORM_BIZID,
    accesskey: buildEnv.AI_PLATFORM_ACCESSKEY,
    version: buildEnv.AI_PLATFORM_VER,
    modelid: buildEnv.DESKTOP_AI_PLATFORM_MODELID,
    uid: userInfo?.userid ?? '',
    session: session ?? '',
    traceid: crypto.randomUUID().replaceAll('-', ''),
  }
}
