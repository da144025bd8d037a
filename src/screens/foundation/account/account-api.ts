/*
 * Offers the endpoints of the account service as functions that send a record and resolve to the
 * reply. Most are a path bound by `operation`; those that carry a password encipher it first. For
 * registering and for a forgotten password, the key comes from the preceding code check and the
 * caller passes it on. Signing in by password and changing a password fetch a key of their own for
 * each call.
 */
import { HttpAPI } from './http-api'
import { encryCode } from './password'

/** A public key to encipher one password with, and the code that names it. */
interface PasswordKey {
  pukey: string
  rcode: string
}

export interface CodeRequest {
  ccode: string
  phone: string
  /** Seconds that the code stays valid. */
  expire: number
}

export interface CodeCheck {
  phone: string
  mcode: string
  /**
   * Comes from the reply to the request that sent the code.
   */
  msgid: string
}

/** What a sign-in answers. */
export interface AccountLogin {
  userid?: string
  nickname?: string
  ccode?: string
  phone?: string
  headpic?: string
  session?: string
  /** 1 for an account that this sign-in created. */
  isnew?: number | string
}

/**
 * Called without its object from here on, so it must not rely on `this`.
 */
const { request } = HttpAPI

/**
 * The first call fixes the path and the types, the second sends the record. `Data` stays unknown
 * where an endpoint does not declare its reply.
 */
const operation =
  <Param extends object = object, Data = unknown>(path: string) =>
  (param: Param) =>
    request<Data>(path, param)

/**
 * If this fails, the rejection passes through `withFreshKey` to the caller before any password is
 * sent.
 */
async function fetchPasswordKey() {
  const { data } = await request<PasswordKey>('/login/account/getPuKey', {})
  return data
}

/** Replaces the named password of the record by its enciphered form. */
async function withFreshKey<Field extends string>(param: Record<Field, string>, field: Field) {
  const { pukey, rcode } = await fetchPasswordKey()
  // The enciphered value must follow the spread in order to replace the plain one: `{ npwd }`
  // becomes `{ npwd: enciphered, rcode }`. `rcode` has to go along because it names the key that
  // was used.
  return { ...param, [field]: await encryCode(param[field], pukey), rcode }
}

/** One operation for each endpoint of the account service. */
export const AccountAPI = {
  ...HttpAPI,

  getCountryCode: () => request('/general/query/getCcode', {}),

  getRegisterCode: operation<CodeRequest, { msgid: string }>('/register/phone/sendMsgCode'),
  checkRegisterCode: operation<CodeCheck, PasswordKey>('/register/phone/checkCode'),
  // Takes `pukey` and `rcode` from the reply of `checkRegisterCode`; `pukey` is used here only and
  // not sent.
  register: async ({
    phone,
    pukey,
    rcode,
    password,
  }: PasswordKey & Record<'phone' | 'password', string>) =>
    request<AccountLogin>('/register/phone/submit', {
      phone,
      rcode,
      password: await encryCode(password, pukey),
    }),

  // The enciphered record is spread last, so its `password` overrides the plain one from `param`.
  loginByPass: async (param: {
    loginid: string
    ccode: string
    password: string
    type: number
    expire: number
  }) =>
    request<AccountLogin>('/login/account/byPwd', {
      ...param,
      ...(await withFreshKey({ password: param.password }, 'password')),
    }),
  getLoginCode: operation<CodeRequest, { msgid: string }>('/login/phone/sendMsgCode'),
  loginByCode: operation<CodeCheck & { expire: number }, AccountLogin>('/login/phone/checkCode'),
  loginByMiniProgram: operation('/login/phone/wxAccount'),

  getFindpassCode: operation<CodeRequest, { msgid: string }>('/userinfo/findPwdV2/sendMsgCode'),
  checkFindpassCode: operation<CodeCheck, PasswordKey>('/userinfo/findPwdV2/checkCode'),
  // Needs the key that `checkFindpassCode` answered; only its `rcode` and the enciphered password
  // are sent.
  findpass: async ({ pukey, rcode, password }: PasswordKey & { password: string }) =>
    request('/userinfo/findPwdV2/submitPwd', {
      rcode,
      password: await encryCode(password, pukey),
    }),

  getIdentityCode: operation('/userinfo/phone/sendMsgCode'),
  checkIdentityCode: operation('/userinfo/phone/checkCode'),
  getIdentityUpdateCode: operation('/userinfo/update/phone/sendMsgCode'),
  getIdentityUpdateCodeByContext: operation('/userinfo/update/phone/sendMsgCodeWithContext'),
  checkIdentityUpdateCode: operation('/userinfo/update/phone/checkCode'),
  updateUserPass: async (param: { npwd: string }) =>
    request('/userinfo/update/pwd', await withFreshKey(param, 'npwd')),
  updateUserPassByContext: async (param: { npwd: string }) =>
    request('/userinfo/update/pwdWithContext', await withFreshKey(param, 'npwd')),
}
