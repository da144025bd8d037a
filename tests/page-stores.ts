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

/** Signed out, with nothing stored and the first page open. */
export async function startAfresh(page: Page) {
  await page.evaluate(() => {
    localStorage.clear()
    sessionStorage.clear()
  })
  await reload(page)
}

export async function reload(page: Page) {
  const loaded = page.waitForEvent('load')
  await page.evaluate(() => {
    location.hash = '/text-translate'
    location.reload()
  })
  await loaded
}

interface Account {
  isLoggedIn: boolean
  getLoginVerifyCode(params: object, callbacks: object): void
  verifyCodeLogin(params: object, callbacks?: object): void
  isEnterpriseJoined: boolean
  fetchEnterpriseInfoReal(): Promise<unknown>
  switchAccountType(): void
}

/** Signs in, with the enterprise account where there is one. */
export async function signIn(app: Pick<App, 'service'>, page: Page, phone: string) {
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
      if (user.isEnterpriseJoined) user.switchAccountType()
    },
    { phone, msgid, mcode: app.service.accounts.code(phone) },
  )
}

interface Features {
  register(feature: {
    task: { id: string; state(): 'active' | 'idle'; stop(reason: string): Promise<void> }
  }): void
}

/** A live task that logs why it was stopped, and whether the user was still signed in then. */
export async function startTask(page: Page, { hangs = false } = {}) {
  const features = await store<Features>(page, 'features')
  await features.evaluate((features, hangs) => {
    let state: 'active' | 'idle' = 'active'
    features.register({
      task: {
        id: 'test',
        state: () => state,
        async stop(reason) {
          if (hangs) await new Promise(() => {})
          const login = localStorage.getItem('morv_user_session') ? 'signed in' : 'signed out'
          console.log(`stopped: ${reason}, ${login}`)
          state = 'idle'
        },
      },
    })
  }, hangs)
}

/** Out of sight, the page may no longer confirm the click. */
export function minimize(page: Page) {
  void page
    .getByTitle('Minimize')
    .click()
    .catch(() => {})
}
