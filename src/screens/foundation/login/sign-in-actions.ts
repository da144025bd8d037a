import { computed, type Ref, readonly, ref } from 'vue'
import { type AccountLogin, type CodeCheck, type CodeRequest, getAccountAPI } from '../account'
import { debouncedAction } from '../debounced-action'
import { describeFailure } from '../failure'

/** `onError` receives an AccountServiceError, an AccountTransportError or whatever was raised. */
export interface ActionCallbacks<Result = void> {
  onSuccess?: (result: Result) => void
  onError?: (error: unknown) => void
}

export type LoginVerifyCodeParams = CodeRequest

export interface VerifyCodeLoginParams extends Omit<CodeCheck, 'msgid'> {
  msgid?: string
  expire?: number
}

export interface PasswordLoginParams {
  ccode: string
  loginid: string
  password: string
  type: number
  expire: number
}

export interface NewPasswordParams extends CodeCheck {
  password: string
}

interface Outcomes {
  /** A sign-in succeeded: records it, and runs the callback in the same step. */
  signIn: (login: AccountLogin, onSuccess?: () => void) => void
  /** A new account was made and its session begins. */
  enterRegistered: (login: AccountLogin) => Promise<void>
}

const CODE_LOGIN_LIFETIME = 30 * 24 * 60 * 60

/**
 * What the login dialog asks for. A code is asked for only while nothing else runs, but a code that
 * keeps the user waiting holds no sign-in up. The outcome of a call tells whether it ran, its
 * callbacks how it ended.
 */
export function createSignInActions(outcomes: Outcomes) {
  const error = ref('')
  const isAskingForCode = ref(false)
  const isSigningIn = ref(false)
  /** What a request for a code waits for and sets. */
  const loading = computed({
    get: () => isAskingForCode.value || isSigningIn.value,
    set: value => {
      isAskingForCode.value = value
    },
  })

  function action<Params, Result = void>(
    perform: (params: Params, onSuccess?: (result: Result) => void) => Promise<void>,
    busy: Ref<boolean> = isSigningIn,
  ) {
    const { run } = debouncedAction(
      async (params: Params, { onSuccess, onError }: ActionCallbacks<Result> = {}) => {
        error.value = ''
        let hasSucceeded = false
        try {
          await perform(params, result => {
            hasSucceeded = true
            onSuccess?.(result)
          })
        } catch (failure) {
          // What the caller's own callback raises is no failure of the account service.
          if (hasSucceeded || !onError) throw failure
          onError(failure)
        }
      },
      {
        delay: 300,
        busy,
        onError: failure => {
          error.value = describeFailure(failure)
        },
      },
    )
    return run
  }

  const sendCode = (kind: 'getLoginCode' | 'getFindpassCode' | 'getRegisterCode') =>
    action<CodeRequest, { msgid: string }>(async ({ ccode, phone, expire }, onSuccess) => {
      const { data } = await getAccountAPI()[kind]({ ccode, phone, expire })
      onSuccess?.(data)
    }, loading)

  return {
    error,
    loading: readonly(loading),
    isAskingForCode: readonly(isAskingForCode),
    isSigningIn: readonly(isSigningIn),

    getLoginVerifyCode: sendCode('getLoginCode'),
    getFindPassVerifyCode: sendCode('getFindpassCode'),
    getRegisterVerifyCode: sendCode('getRegisterCode'),

    verifyCodeLogin: action<VerifyCodeLoginParams>(
      async ({ phone, mcode, msgid, expire }, onSuccess) => {
        const { data } = await getAccountAPI().loginByCode({
          phone,
          mcode,
          msgid: msgid || 'default',
          expire: expire || CODE_LOGIN_LIFETIME,
        })
        outcomes.signIn(data, onSuccess)
      },
    ),

    passwordLogin: action<PasswordLoginParams>(
      async ({ loginid, ccode, password, type, expire }, onSuccess) => {
        const login = getAccountAPI().loginByPass({ loginid, ccode, password, type, expire })
        login.catch(error => console.error('passwordLogin error:', error))
        outcomes.signIn((await login).data, onSuccess)
      },
    ),

    ressetPassword: action<NewPasswordParams>(
      async ({ phone, mcode, msgid, password }, onSuccess) => {
        const { data } = await getAccountAPI().checkFindpassCode({ phone, mcode, msgid })
        await getAccountAPI().findpass({ pukey: data.pukey, rcode: data.rcode, password })
        onSuccess?.()
      },
    ),

    register: action<NewPasswordParams>(async ({ phone, mcode, msgid, password }, onSuccess) => {
      const { data: key } = await getAccountAPI().checkRegisterCode({ phone, mcode, msgid })
      const { pukey, rcode } = key
      const { data } = await getAccountAPI().register({ phone, pukey, rcode, password })
      onSuccess?.()
      await outcomes.enterRegistered(data)
    }),
  }
}
