import { useRouter } from 'vue-router'
import { useAuthDialog } from '../foundation/auth-dialog'
import { useI18nMessageGlobal } from '../foundation/locales'
import { isSignedIn } from '../foundation/signed-in'
import { toast } from '../foundation/toast'
import { useUserStore } from '../foundation/user-store'

/** Runs what needs a user at once, or after the login that it asks for; never for an enterprise. */
export function useLoginGate() {
  const user = useUserStore()
  const router = useRouter()

  return async (action: () => unknown) => {
    if (await isSignedIn()) return action()
    useAuthDialog().open({
      onLoginSuccess() {
        if (!user.isEnterpriseAccount) return void action()
        toast.warning(useI18nMessageGlobal().globalLocaleMsg('tazu.enterpriseDisabled'))
        void router.push('/')
      },
    })
  }
}
