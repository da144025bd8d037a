import { until, useSessionStorage } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, readonly, ref, shallowRef } from 'vue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import type { UserInfo, UserSnapshot } from '@/shell/bridge/contract'
import { type AccountLogin, AccountServiceError, getAccountAPI } from './account'
import { useAuthDialog } from './auth-dialog'
import { isDesktopApp } from './bridge'
import { trackNewUser } from './conversions'
import { useI18nMessageGlobal } from './locales'
import { type EnterpriseInfo, toEnterpriseInfo } from './login/enterprise-info'
import { offlineOtherPCDevices } from './login/other-sessions'
import { createSignInActions } from './login/sign-in-actions'
import { AccountType, storedLogin } from './login/stored-login'
import { type ApiReply, getEnterpriseInfo, type RequestOptions } from './request'
import { retryUntilDone } from './retry'
import { toast } from './toast'

export type { UserInfo } from '@/shell/bridge/contract'
export type { EnterpriseInfo } from './login/enterprise-info'
export type * from './login/sign-in-actions'
export { AccountType } from './login/stored-login'

const UNDER_REVIEW = '800002'
const DISPLACED = '410101'
/** Troubles of the service itself, which say nothing about the session. */
const SERVICE_TROUBLES = new Set(['030001', '999999'])

/** A service out of reach is no news to a window that hardly needs it. */
type Quiet = Pick<RequestOptions, 'quiet'>

const LONGEST_START = 5_000
const wait = (time: number) => new Promise<void>(resolve => setTimeout(resolve, time))

const refusesSession = (error: unknown) =>
  error instanceof AccountServiceError && !SERVICE_TROUBLES.has(error.code)

function toUserInfo({ userid, nickname, ccode, phone, headpic }: AccountLogin): UserInfo {
  if (!userid) throw new Error('The account service named no user')
  return { userid, nickname, ccode, phone, headpic }
}

/** The login of this window. */
export const useUserStore = defineStore('userLogin', () => {
  const authDialog = useAuthDialog()

  const userInfo = ref<UserInfo | null>(null)
  const session = ref<string | null>(null)
  const isLoggedIn = ref(false)
  /** A stored login is being checked: until then nobody knows whether the user is signed in. */
  const isRestoring = ref(false)
  /** The login goes on from an earlier start, so its kind of account is chosen already. */
  const isRestored = ref(false)
  /** The last login ended by itself, not by the user's wish. */
  const hasExpired = ref(false)
  /** Id of the user whose texts and files the window keeps: also after an expired login, until a sign-out. */
  const owner = useSessionStorage('owner', '')
  const isInitialized = ref(false)
  const accountType = ref(AccountType.PERSONAL)
  const enterpriseInfo = shallowRef<EnterpriseInfo | null>(null)
  const isEnterUnderReview = ref(false)

  /** False while the service could not be asked: then "no enterprise" proves nothing. */
  let isEnterpriseKnown = false
  let restoring: Promise<void> | undefined
  let stopRetrying: (() => void) | undefined

  /**
   * The user's account in force, of which there may be two; empty while nobody is signed in, and until
   * the login dialog has asked which one it is to be.
   */
  const account = computed(() =>
    isLoggedIn.value && !authDialog.visible ? `${userInfo.value?.userid} ${accountType.value}` : '',
  )
  const isEnterpriseAdmin = computed(() => accountType.value === AccountType.ENTERPRISE_ADMIN)
  const isEnterpriseUser = computed(() => accountType.value === AccountType.ENTERPRISE_USER)
  const isPersonalAccount = computed(() => accountType.value === AccountType.PERSONAL)
  const isEnterpriseAccount = computed(() => !isPersonalAccount.value)
  const isEnterpriseJoined = computed(() => enterpriseInfo.value?.joined === true)
  /** The enterprise for which the user works now, as another window needs to know it. */
  const workspace = computed(() =>
    isEnterpriseAccount.value
      ? { role: accountType.value, enterpriseId: enterpriseInfo.value?.enterpriseId }
      : null,
  )

  function resetLogin() {
    userInfo.value = null
    session.value = null
    isLoggedIn.value = false
  }

  function resetEnterprise() {
    accountType.value = AccountType.PERSONAL
    enterpriseInfo.value = null
    isEnterUnderReview.value = false
    isEnterpriseKnown = false
  }

  /** What a login leaves behind ends with it, but not the login that another window has begun since. */
  function forgetLogin() {
    stopRetrying?.()
    isRestoring.value = false
    isRestored.value = false
    if (storedLogin.belongsTo(session.value)) storedLogin.clear()
    resetLogin()
    resetEnterprise()
  }

  /** Settles when the login is restored, or goes on behind: a slow service holds no window up. */
  function initState(options?: Quiet) {
    restoring ??= Promise.race([restoreLogin(options), wait(LONGEST_START)]).finally(() => {
      isInitialized.value = true
      restoring = undefined
    })
    return restoring
  }

  async function restoreLogin(options?: Quiet) {
    const stored = storedLogin.session
    if (!stored) return resetLogin()
    if (!(await restoreFromService(stored, options))) tryAgain(stored)
  }

  function tryAgain(stored: string) {
    stopRetrying?.()
    stopRetrying = retryUntilDone(() => restoreFromService(stored))
  }

  /** Answers false when the service was out of reach and it is worth trying again. */
  async function restoreFromService(stored: string, options?: Quiet) {
    if (storedLogin.session !== stored) return true
    if (isLoggedIn.value && session.value === stored) {
      await fetchEnterpriseInfoReal({ quiet: true })
      if (session.value === stored) restoreAccountType()
    } else {
      await getUserInfo(stored, options)
    }
    // Refused, signed out or signed in anew meanwhile.
    if (storedLogin.session !== stored) return true
    return isLoggedIn.value && isEnterpriseKnown
  }

  /** Waits while a stored login is being checked, however long the service takes if there is no limit. */
  async function whenRestored(timeout?: number) {
    if (!isInitialized.value) void initState()
    await until(() => isInitialized.value && !isRestoring.value).toBe(true, { timeout })
  }

  /** Records the user of a session, unless the login changes meanwhile. */
  async function getUserInfo(target: string, options?: Quiet) {
    session.value = target
    isRestoring.value = true
    try {
      const reply = await getAccountAPI().request<AccountLogin>('/userinfo/query/baseInfo', {
        session: target,
      })
      if (session.value !== target) return
      const user = toUserInfo(reply.data)
      userInfo.value = user
      await fetchEnterpriseInfoReal(options)
      if (session.value !== target) return
      isRestored.value = true
      hasExpired.value = false
      owner.value = user.userid
      isLoggedIn.value = true
      if (storedLogin.session === target) {
        storedLogin.saveUser(user)
        restoreAccountType()
      }
    } catch (error) {
      if (session.value !== target) return
      if (refusesSession(error)) forgetLogin()
      else resetLogin()
    }
    isRestoring.value = false
  }

  async function fetchEnterpriseInfoReal(options?: Quiet) {
    // A sign-in calls this in the step that records the new session, which the request then carries.
    await Promise.resolve()
    const asked = session.value
    let reply: ApiReply | undefined
    try {
      reply = await getEnterpriseInfo({}, options)
    } catch (error) {
      console.error('[fetchEnterpriseInfoReal] 获取企业信息失败:', error)
    }
    if (session.value !== asked) return reply
    enterpriseInfo.value = reply?.code === SUCCESS ? toEnterpriseInfo(reply.data) : null
    isEnterpriseKnown = reply !== undefined && !SERVICE_TROUBLES.has(reply.code)
    if (isEnterpriseKnown) isEnterUnderReview.value = reply?.code === UNDER_REVIEW
    else if (isLoggedIn.value && asked && !options?.quiet) tryAgain(asked)
    return reply
  }

  function restoreAccountType() {
    const stored = storedLogin.accountType
    if (!stored) return
    if (stored === AccountType.PERSONAL) {
      accountType.value = stored
      return
    }
    if (!enterpriseInfo.value && !isEnterpriseKnown) return
    const role = enterpriseInfo.value?.role ?? AccountType.PERSONAL
    accountType.value = role
    if (role !== stored) storedLogin.saveAccountType(role)
  }

  function switchAccountType(type?: AccountType) {
    const next = type ?? oppositeAccountType()
    accountType.value = next
    storedLogin.saveAccountType(next)
    if (type) return
    const event = {
      [AccountType.PERSONAL]: 'switch_to_personal',
      [AccountType.ENTERPRISE_ADMIN]: 'switch_to_enterprise_admin',
      [AccountType.ENTERPRISE_USER]: 'switch_to_enterprise_user',
    }[next]
    console.log(`[埋点] ${event}`, userInfo.value?.userid, next)
  }

  /** For a window that follows another's login and stores nothing of it. */
  function followWorkspace(enterprise: UserSnapshot['enterprise']) {
    enterpriseInfo.value = toEnterpriseInfo(enterprise)
    accountType.value = enterpriseInfo.value?.role ?? AccountType.PERSONAL
  }

  const oppositeAccountType = () =>
    isEnterpriseAccount.value
      ? AccountType.PERSONAL
      : (enterpriseInfo.value?.role ?? AccountType.ENTERPRISE_ADMIN)

  function hasAccountTypeAccess(required?: AccountType | readonly AccountType[]) {
    if (!required) return true
    return [required].flat().includes(accountType.value)
  }

  function signIn(login: AccountLogin, onSuccess?: () => void) {
    const user = toUserInfo(login)
    const { session: newSession } = login
    if (!newSession) throw new Error('The account service sent no session')
    forgetLogin()
    try {
      onSuccess?.()
    } finally {
      userInfo.value = user
      hasExpired.value = false
      owner.value = user.userid
      isLoggedIn.value = true
      session.value = newSession
      storedLogin.saveUser(user)
      storedLogin.saveSession(newSession)
      if (isDesktopApp) {
        offlineOtherPCDevices(user.userid, newSession).catch(error =>
          console.warn('Other desktop sessions stay signed in:', error),
        )
      }
      if (Number(login.isnew) === 1) trackNewUser(user.userid)
    }
  }

  async function enterRegistered(login: AccountLogin) {
    if (!login.session) throw new Error('The account service sent no session')
    forgetLogin()
    storedLogin.saveSession(login.session)
    await restoreLogin()
    if (login.userid) trackNewUser(login.userid)
  }

  const { error, loading, ...actions } = createSignInActions({ signIn, enterRegistered })

  /** Signs out here at once, whatever the service says. */
  function logout() {
    hasExpired.value = false
    owner.value = ''
    endLogin()
  }

  /** Signs out because the service no longer knows the session. */
  function expire() {
    hasExpired.value = true
    endLogin()
  }

  function endLogin() {
    if (session.value) endSession(session.value)
    forgetLogin()
  }

  function endSession(ended: string) {
    getAccountAPI()
      .request('/logout/exit', { session: ended, userid: userInfo.value?.userid })
      .catch((failure: unknown) => {
        if (!isDesktopApp || !(failure instanceof AccountServiceError)) return
        if (failure.code !== DISPLACED || isLoggedIn.value) return
        toast.error(useI18nMessageGlobal().globalLocaleMsg('auth.loggedInOtherDevice'))
      })
  }

  return {
    userInfo,
    session,
    isLoggedIn,
    isInitialized,
    isRestoring: readonly(isRestoring),
    isRestored: readonly(isRestored),
    hasExpired,
    owner,
    account,
    loading,
    error,
    accountType: readonly(accountType),
    enterpriseInfo: readonly(enterpriseInfo),
    isEnterUnderReview,
    isEnterpriseAccount,
    isPersonalAccount,
    isEnterpriseAdmin,
    isEnterpriseUser,
    isEnterpriseJoined,
    workspace,
    followWorkspace,
    initState,
    whenRestored,
    getUserInfo,
    fetchEnterpriseInfoReal,
    restoreAccountType,
    switchAccountType,
    hasAccountTypeAccess,
    logout,
    expire,
    ...actions,
  }
})
