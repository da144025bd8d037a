import type { Page } from 'playwright-core'
import type { App } from './app'

type Stores = Map<string, unknown>

/** A store of the page, as its features reach it. */
export const store = <T>(page: Page, name: string) =>
  page.evaluateHandle(name => {
    const root = document.querySelector('#app') as unknown as {
      __vue_app__: { config: { globalProperties: { $pinia: { _s: Stores } } } }
    }
    return root.__vue_app__.config.globalProperties.$pinia._s.get(name) as T
  }, name)

interface Account {
  isLoggedIn: boolean
  getLoginVerifyCode(params: object, callbacks: object): void
  verifyCodeLogin(params: object, callbacks?: object): void
  fetchEnterpriseInfoReal(): Promise<unknown>
  switchAccountType(type?: string): void
}

/** Signs in, with the enterprise account where there is one. */
export async function signIn(app: App, page: Page, phone: string) {
  const user = await store<Account>(page, 'userLogin')
  const msgid = await user.evaluate(
    (user, phone) =>
      new Promise<string>((resolve, reject) =>
        user.getLoginVerifyCode(
          { ccode: '86', phone, expire: 300 },
          { onSuccess: (reply: { msgid: string }) => resolve(reply.msgid), onError: reject },
        ),
      ),
    phone,
  )
  await user.evaluate(
    async (user, params) => {
      user.verifyCodeLogin(params)
      while (!user.isLoggedIn) await new Promise(resolve => setTimeout(resolve, 20))
      await user.fetchEnterpriseInfoReal()
      user.switchAccountType()
    },
    { phone, msgid, mcode: app.service.accounts.code(phone) },
  )
}
