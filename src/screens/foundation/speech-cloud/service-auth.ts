import { buildEnv } from '@/common/build-env'
import { newId } from '@/common/new-id'
import type { ServiceAuth } from '@/shell/bridge/contract'
import { useUserStore } from '../user-store'

interface Login {
  userid?: string
  session?: string | null
}

function currentLogin(): Login {
  const { userInfo, session } = useUserStore()
  return { userid: userInfo?.userid, session }
}

/** The credentials for the shell's own sockets to the speech cloud, as the login stands now. */
export function buildAuth({ userid, session } = currentLogin()): ServiceAuth {
  return {
    appid: buildEnv.AI_PLATFORM_APPID,
    bizid: buildEnv.AI_PLATFORM_BIZID,
    accesskey: buildEnv.AI_PLATFORM_ACCESSKEY,
    version: buildEnv.AI_PLATFORM_VER,
    modelid: buildEnv.DESKTOP_AI_PLATFORM_MODELID,
    uid: userid ?? '',
    session: session ?? '',
    traceid: newId(),
  }
}
