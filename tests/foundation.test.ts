import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Foundation, openFoundation } from './foundation-page'

declare const foundation: Foundation
declare const shared: { state: { text: string; list: number[] }; pushes: unknown[] }

let world: Awaited<ReturnType<typeof openFoundation>>
let installation: Awaited<ReturnType<typeof world.install>>

beforeAll(async () => {
  world = await openFoundation()
})
afterAll(() => world.close())

beforeEach(async () => {
  world.control.reset()
  world.control.accounts.resendAfter(0)
  installation = await world.install()
})
afterEach(() => installation.close())

const PHONE = '13800000001'
const ADMIN = '13800000002'
const echo = '/business/v1/enterprise/info'

const state = (page: Page) =>
  page.evaluate(() => {
    const { isLoggedIn, session, accountType, userInfo } = foundation.user
    return { isLoggedIn, session, accountType, nickname: userInfo?.nickname }
  })

const stored = (page: Page, key = 'morv_user_session') =>
  page.evaluate(name => localStorage.getItem(name), key)

async function start() {
  const page = await installation.openWindow()
  await page.evaluate(() => foundation.user.initState())
  return page
}

/** Signs in as the login dialog does; gives what the callback's own request carried. */
async function signInByCode(page: Page, phone = PHONE) {
  const msgid = await page.evaluate(
    phone =>
      new Promise<string>((resolve, reject) =>
        foundation.user.getLoginVerifyCode(
          { ccode: '86', phone, expire: 300 },
          { onSuccess: ({ msgid }) => resolve(msgid), onError: reject },
        ),
      ),
    phone,
  )
  const mcode = world.control.accounts.code(phone)
  await page.evaluate(
    params =>
      new Promise<void>((resolve, reject) =>
        foundation.user.verifyCodeLogin(params, {
          onSuccess: () => void foundation.user.fetchEnterpriseInfoReal().then(() => resolve()),
          onError: reject,
        }),
      ),
    { phone, mcode, msgid, expire: 2_592_000 },
  )
}

/** Begins with a login that an earlier start has left behind. */
async function startSignedIn(phone = PHONE, accountType = 'personal') {
  const page = await installation.openWindow()
  const { session } = world.control.accounts.signIn(phone)
  await page.evaluate(
    async ([session, accountType]) => {
      localStorage.setItem('morv_user_session', session)
      localStorage.setItem('morv_account_type', accountType)
      await foundation.user.initState()
    },
    [session, accountType] as const,
  )
  return { page, session }
}

it('signs in by code, with the new session in the first request, and is signed in after a restart', async () => {
  const page = await start()
  await signInByCode(page)
  const { session } = await state(page)
  expect(world.control.requests(echo).at(-1)?.headers['x-session']).toBe(session)
  await page.close()

  expect(await state(await start())).toMatchObject({ isLoggedIn: true, session, nickname: '林晓' })
})

it('signs in by password and tells a wrong one apart', async () => {
  const page = await start()
  const signIn = (password: string) =>
    page.evaluate(
      password =>
        new Promise(resolve =>
          foundation.user.passwordLogin(
            { ccode: '86', loginid: '13800000001', password, type: 1, expire: 2_592_000 },
            { onSuccess: () => resolve('signed in'), onError: error => resolve(error.code) },
          ),
        ),
      password,
    )
  expect(await signIn('wrong-1')).toBe('220204')
  expect(await signIn('welcome-2025')).toBe('signed in')
  expect(await state(page)).toMatchObject({ isLoggedIn: true, nickname: '林晓' })
})

const BASE_INFO = '/account/userinfo/query/baseInfo'
const backOnline = (page: Page) => page.evaluate(() => dispatchEvent(new Event('online')))

it('keeps the login when the service is out of reach at the start, and restores it later', async () => {
  world.control.next(BASE_INFO, { drop: 'before' }, Number.POSITIVE_INFINITY)
  const { page, session } = await startSignedIn()
  expect(await state(page)).toMatchObject({ isLoggedIn: false, session: null })
  expect(await stored(page)).toBe(session)

  world.control.reset()
  await backOnline(page)
  await expect.poll(() => state(page)).toMatchObject({ isLoggedIn: true, session })
})

it('opens signed out when the service is slow, and signs in when it has answered', async () => {
  const release = world.control.hold(BASE_INFO)
  const page = await installation.openWindow()
  await page.clock.install()
  const { session } = world.control.accounts.signIn(PHONE)
  const isInitialized = page.evaluate(async session => {
    localStorage.setItem('morv_user_session', session)
    await foundation.user.initState()
    return foundation.user.isInitialized
  }, session)
  await expect.poll(() => world.control.requests(BASE_INFO).length).toBe(1)
  await page.clock.fastForward(5000)
  expect(await isInitialized).toBe(true)
  expect(await state(page)).toMatchObject({ isLoggedIn: false })
  release()
  await expect.poll(() => state(page)).toMatchObject({ isLoggedIn: true })
})

it('forgets a session that the service refuses', async () => {
  const { page: first } = await startSignedIn(ADMIN, 'ADMIN')
  await first.close()
  world.control.accounts.expire(ADMIN)
  const page = await start()
  expect(await state(page)).toMatchObject({ isLoggedIn: false, session: null })
  expect(await stored(page)).toBeNull()
  expect(await stored(page, 'morv_account_type')).toBeNull()
})

it('lets a sign-in or a sign-out stand against the slow restore of an earlier login', async () => {
  const open = async () => {
    const release = world.control.hold(BASE_INFO)
    const page = await installation.openWindow()
    const { session } = world.control.accounts.signIn(ADMIN)
    const restored = page.evaluate(session => {
      localStorage.setItem('morv_user_session', session)
      localStorage.setItem('morv_account_type', 'ADMIN')
      return foundation.user.initState()
    }, session)
    return { page, restored, release }
  }
  const signedIn = await open()
  await signInByCode(signedIn.page, '13800000003')
  signedIn.release()
  await signedIn.restored
  expect(await state(signedIn.page)).toMatchObject({ accountType: 'personal', nickname: '陈默' })
  expect(await stored(signedIn.page, 'morv_account_type')).toBeNull()

  const signedOut = await open()
  await signedOut.page.evaluate(() => foundation.user.logout())
  signedOut.release()
  await signedOut.restored
  expect(await state(signedOut.page)).toMatchObject({ isLoggedIn: false, session: null })
  expect(await stored(signedOut.page)).toBeNull()
})

it('is signed out whole when the session expires half-way through the restore', async () => {
  world.control.next(echo, { code: '999997' })
  const { page } = await startSignedIn()
  expect(await state(page)).toMatchObject({ isLoggedIn: false, session: null })
  expect(await stored(page, 'morv_user_info')).toBeNull()
})

it.each([{ drop: 'before' as const }, { code: '999999' }])(
  'keeps the chosen enterprise account while the membership can not be asked (%o)',
  async steer => {
    world.control.next(echo, steer, Number.POSITIVE_INFINITY)
    const { page } = await startSignedIn(ADMIN, 'ADMIN')
    expect(await state(page)).toMatchObject({ isLoggedIn: true, accountType: 'personal' })
    expect(await stored(page, 'morv_account_type')).toBe('ADMIN')
    world.control.reset()
    await backOnline(page)
    await expect.poll(() => state(page)).toMatchObject({ accountType: 'ADMIN' })
  },
)

it('finds the enterprise later when it can not be asked at the sign-in', async () => {
  const page = await start()
  world.control.next(echo, { drop: 'before' }, 2)
  await signInByCode(page, ADMIN)
  const role = () => page.evaluate(() => foundation.user.enterpriseInfo?.role)
  expect(await role()).toBeUndefined()
  // An attempt that still runs takes no notice of the network's return.
  const roleOnceOnline = async () => {
    await backOnline(page)
    return role()
  }
  await expect.poll(roleOnceOnline).toBe('ADMIN')
})

const ask = (page: Page, times = 1) =>
  page.evaluate(
    async ([url, times]) => {
      const options = { url, method: 'post', data: {} }
      const asked = Array.from({ length: times }, () => foundation.request(options))
      const results = await Promise.allSettled(asked)
      return results.map(result =>
        result.status === 'fulfilled' ? result.value.code : String(result.reason.message),
      )
    },
    [echo, times] as const,
  )

it('signs an expired login out once, and a late reply leaves the next login alone', async () => {
  const { page } = await startSignedIn()
  await page.evaluate(() => foundation.router.push('/data-center'))

  world.control.next(echo, { code: '999997' }, 3)
  const release = world.control.hold(echo, { code: '999997' })
  const late = ask(page, 4)
  await expect.poll(() => state(page)).toMatchObject({ isLoggedIn: false })
  await expect.poll(() => page.evaluate(() => foundation.router.currentRoute.value.path)).toBe('/')
  await signInByCode(page)
  await page.evaluate(() => foundation.router.push('/data-center'))
  release()
  expect(await late).toHaveLength(4)

  expect(await state(page)).toMatchObject({ isLoggedIn: true })
  expect(await page.evaluate(() => foundation.router.currentRoute.value.path)).toBe('/data-center')
  expect(world.control.requests('/account/logout/exit')).toHaveLength(1)
})

it('shows one message for ten lost requests and none for a refusal', async () => {
  const page = await start()
  world.control.next(echo, { status: 500 })
  expect(await ask(page)).toEqual(['Request failed with status code 500'])
  expect(await page.locator('.el-message').count()).toBe(0)

  world.control.next(echo, { drop: 'before' }, Number.POSITIVE_INFINITY)
  await ask(page, 10)
  await page.locator('.el-message').first().waitFor()
  expect(await page.locator('.el-message').count()).toBe(1)
})

it('shows a message again that was just closed, beside one that only its reader closes', async () => {
  const page = await start()
  const message = page.getByText('Copied')
  await page.evaluate(() => {
    foundation.toast.success('Lost', { duration: 0 })
    foundation.toast.success('Copied')
  })
  await message.waitFor()
  await page.evaluate(() => {
    foundation.toast.closeAll()
    foundation.toast.success('Copied')
  })
  await page.waitForTimeout(600)
  expect(await message.count()).toBe(1)
  expect(await page.getByText('Lost').count()).toBe(1)
})

it('signs line feeds and uploads so that the service accepts them, but no changed byte', async () => {
  const { page } = await startSignedIn()
  const upload = () =>
    page.evaluate(async url => {
      const form = new FormData()
      form.append('text', 'first\nsecond\r\nthird')
      form.append('file', new Blob([new Uint8Array(50_000_000)]), 'a.bin')
      form.append('more', '中文')
      const progress: number[] = []
      const onUploadProgress = (part: number) => progress.push(part)
      const headers = { 'x-workspace-type': 'enterprise' }
      const data = { data: form, headers, timeout: 50_000, onUploadProgress }
      const options = { url, method: 'post', ...data }
      const { code } = await foundation.request(options).catch(error => ({ code: error.message }))
      return { code, progress }
    }, echo)

  const { code, progress } = await upload()
  expect(code).toBe('800001')
  expect(progress.length).toBeGreaterThan(1)
  expect(progress.at(-1)).toBe(1)

  await page.route(`**${echo}`, route =>
    route.continue({ postData: route.request().postData()?.replace('{"a":1}', '{"a":2}') }),
  )
  const changed = page.evaluate(
    url =>
      foundation.request({ url, method: 'post', data: { a: 1 } }).catch(error => error.message),
    echo,
  )
  expect(await changed).toMatch('401')
})

it('stops an upload that is canceled', async () => {
  const page = await start()
  const outcome = page.evaluate(url => {
    const form = new FormData()
    form.append('file', new Blob([new Uint8Array(50_000_000)]), 'a.bin')
    const { promise, abortController } = foundation.requestWithAbort({
      url,
      method: 'post',
      data: form,
      onUploadProgress: () => abortController.abort(),
    })
    return promise.catch(error => error.message)
  }, echo)
  expect(await outcome).toBe('canceled')
  expect(await page.locator('.el-message').count()).toBe(0)
  expect(world.control.requests(echo)).toHaveLength(0)
})

it('signs the other computers of an account out, and tells them why', async () => {
  const phone = '13900000001'
  const { page: elsewhere } = await startSignedIn(phone)
  const newer = await world.install()
  const page = await newer.openWindow()
  await signInByCode(page, phone)
  await expect.poll(() => world.control.requests('/account/session/offline').length).toBe(1)

  await ask(elsewhere)
  expect(await state(elsewhere)).toMatchObject({ isLoggedIn: false })
  await elsewhere.getByText('Logged in on another device').waitFor()
  expect(await state(page)).toMatchObject({ isLoggedIn: true })
  await newer.close()
})

it('asks for one code for a double click, and holds no sign-in up meanwhile', async () => {
  const page = await start()
  const release = world.control.hold('/account/login/phone/sendMsgCode')
  const outcomes = page.evaluate(async () => {
    const { user } = foundation
    const params = { ccode: '86', phone: '13800000001', expire: 300 }
    const clicks = [user.getLoginVerifyCode(params), user.getLoginVerifyCode(params)]
    while (!user.loading) await new Promise(resolve => setTimeout(resolve, 20))
    const login = { ccode: '86', loginid: params.phone, password: 'welcome-2025', type: 1 }
    const signIn = user.passwordLogin({ ...login, expire: 300 })
    const tooMany = user.getRegisterVerifyCode(params)
    return [
      await signIn,
      user.isLoggedIn,
      user.loading,
      ...(await Promise.all([tooMany, ...clicks])),
    ]
  })
  await expect.poll(() => state(page)).toMatchObject({ isLoggedIn: true })
  release()
  expect(await outcomes).toEqual(['done', true, true, 'dropped', 'done', 'done'])
  expect(world.control.requests('/account/login/phone/sendMsgCode')).toHaveLength(1)
  expect(await page.evaluate(() => foundation.user.loading)).toBe(false)
})

it('keeps a record equal in two windows without an echo', async () => {
  const windows = [await installation.openWindow(), await installation.openWindow()] as const
  for (const page of windows) {
    await page.evaluate(() => {
      const shell = new BroadcastChannel('shell')
      const state = foundation.reactive({ text: '', list: [1] })
      const pushes: unknown[] = []
      foundation.bindCrossWindowSync({
        state,
        push: (copy: unknown) => {
          pushes.push(copy)
          shell.postMessage(copy)
        },
        subscribe: (listener: (copy: unknown) => void) => {
          shell.onmessage = ({ data }) => listener(data)
        },
      })
      Object.assign(globalThis, { shared: { state, pushes } })
    })
  }
  const [first, second] = windows
  await first.evaluate(() => {
    shared.state.text = 'typed'
    shared.state.list.push(2)
  })
  const seen = () => second.evaluate(() => JSON.stringify(shared))
  await expect.poll(seen).toBe('{"state":{"text":"typed","list":[1,2]},"pushes":[]}')
  await second.evaluate(() => void shared.state.list.push(3))
  await expect
    .poll(() => first.evaluate(() => shared))
    .toEqual({
      state: { text: 'typed', list: [1, 2, 3] },
      pushes: [{ text: 'typed', list: [1, 2] }],
    })
})

it.each([
  ['with HTML in a row', '1. one **bold**\n2. two\n   - inner\n3. three <b>x</b>\n4. four'],
  ['with HTML that has rows of its own', '- one <li>two</li>\n- three\n- four'],
  [
    'with blocks of many kinds',
    '# Head\n\nOne\ntwo\n===\n\n- a\n\n  more\n\n- b\n\n```js\nlet a\n\nb\n```\n> said\nby\n\n    code\n\n    more\n\n<div>\n*x*\n\n</div>\n***\nThe end.',
  ],
  ['with a named address', 'One\n\n[it]: https://localhost\n\nTwo\n\nSee [it], three.'],
  ['with a table', '| a | b |\n| --- | :-: |\n| 1 | <i>2</i> |\n| 3 | 4 |\n\nThe end.'],
])('draws a growing Markdown text %s as it is at the end', async (_, text) => {
  const page = await installation.openWindow()
  const { whole, grown } = await page.evaluate(text => {
    const cuts = Array.from({ length: text.length }, (_, cut) => text.slice(0, cut))
    return {
      whole: foundation.renderMarkdown(text),
      grown: cuts.map(start => foundation.renderMarkdown(text, foundation.renderMarkdown(start))),
    }
  }, text)
  for (const blocks of grown) expect(blocks).toEqual(whole)
})

it.each([
  ['elements', 'One <b>two</b><!-- 3 --><br>four', 'One <b>two</b><br>four'],
  [
    'what only looks like one',
    'List<String>, a<b and c>d',
    'List&lt;String&gt;, a&lt;b and c&gt;d',
  ],
  [
    'one without an end',
    'A <code> has x <y and T<U>',
    'A <code> has x &lt;y and T&lt;U&gt;</code>',
  ],
  [
    'tags that are spoken of',
    'What <script> and <title> do',
    'What &lt;script&gt; and &lt;title&gt; do',
  ],
  ['a script', '1 <script>a()</script><i onclick="a()">2</i>', '1 <i>2</i>'],
])('draws HTML in a Markdown text: %s', async (_, text, html) => {
  const page = await installation.openWindow()
  const blocks = await page.evaluate(text => foundation.renderMarkdown(text), text)
  expect(blocks).toMatchObject([{ html: `<p>${html}</p>` }])
})
