/*
 * Takes one running application through signing in, the failures it has to tell of, and the
 * account menu. The application and its page are shared by the tests, so the service, the storage
 * and the page are made fresh before each of them. The helpers build on one another: the dialog is
 * opened, a code is requested and read straight from the service, and then typed in. Tests about
 * timing hold an answer of the service back and release it at a chosen moment, some with the clock
 * of the page in their own hands.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { type App, launch } from './app'
import { signIn, startTask, store } from './page-stores'
import { until } from './until'

/**
 * The first account signs in without a question. The other two also have an enterprise account and
 * are asked which to use; choosing the enterprise stores ADMIN for one and MEMBER for the other.
 */
const PERSONAL = '13800000001'
const ADMIN = '13800000002'
const MEMBER = '13800000003'

let app: App
let page: Page

beforeAll(async () => {
  app = await launch()
  page = await app.window('main')
})
// If the launch fails there is no application to close, and the question mark keeps a second error
// from hiding the first.
afterAll(() => app?.close())

/** Every test meets the application signed out and just opened. */
beforeEach(async () => {
  app.service.reset()
  app.service.accounts.resendAfter(0)
  // The storage is emptied before the reload, so the new page finds neither a login nor an account
  // type. Without the reload, the old page would still hold them in memory.
  await page.evaluate(() => {
    localStorage.clear()
    location.hash = '/text-translate'
    location.reload()
  })
  await button('Log in/Register').waitFor()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })
const field = (name: string) => page.getByRole('textbox', { name })
const dialog = () => page.getByRole('dialog')
/**
 * Gives the route without its hash sign: an address ending in "#/text-translate" gives
 * "/text-translate".
 */
const path = () => new URL(page.url()).hash.slice(1)
/**
 * Gives null as long as no account has been chosen, which the tests use to tell a dismissed choice
 * from a made one.
 */
const accountType = () => page.evaluate(() => localStorage.getItem('morv_account_type'))

/**
 * Also agrees to the terms, without which no code is sent. Tests in which the dialog opens by
 * itself have to tick the box on their own.
 */
async function openDialog() {
  await button('Log in/Register').click()
  await dialog().waitFor()
  await page.getByRole('checkbox').check()
}

/**
 * Waits for the countdown before it reads the code, so the request has been accepted by then. A
 * test that holds the answer back cannot use this helper and reads the code by itself.
 */
async function requestCode(phone: string) {
  await field('Cellphone number').fill(phone)
  await button('Send').click()
  await page.getByText(/Send it again \(\d+s\)/).waitFor()
  return app.service.accounts.code(phone)
}

async function signInByCode(phone: string) {
  await field('Verification code').fill(await requestCode(phone))
  await page.keyboard.press('Enter')
}

describe('signing in', () => {
  it('by code goes on, with the chosen account, to where the user wanted to go', async () => {
    // The termbase needs a login, so the click opens the dialog and the wish is remembered. It has
    // to be carried out once the account is chosen.
    await button('Termbase').click()
    await page.getByRole('checkbox').check()
    await signInByCode(ADMIN)
    await page.getByRole('radio', { name: 'Personal Account', checked: true }).waitFor()
    // The personal account is selected at first, so one step down reaches the enterprise, which is
    // stored as ADMIN for this user.
    await page.keyboard.press('ArrowDown')
    await page.keyboard.press('Enter')

    await dialog().waitFor({ state: 'hidden' })
    await expect.poll(path).toBe('/terminology-database')
    expect(await accountType()).toBe('ADMIN')
    await button(ADMIN).waitFor()
  })

  it('works with a full storage, if only until the window closes', async () => {
    await page.evaluate(() => {
      // Starts with pieces of 4194304 characters and halves the size each time one does not fit.
      // It ends when even a single character is refused, so there is no room left for a login.
      for (let size = 2 ** 22; size >= 1; ) {
        try {
          // The number of entries makes each key new. With a fixed key each piece would replace
          // the one before, and the storage would not fill up.
          localStorage.setItem(`filler ${localStorage.length}`, 'x'.repeat(size))
        } catch {
          size /= 2
        }
      }
    })
    await openDialog()
    await signInByCode(PERSONAL)
    await button(PERSONAL).waitFor()
    // Shows that the session really was not stored, so the user is signed in from memory alone.
    expect(await page.evaluate(() => localStorage.getItem('morv_user_session'))).toBeNull()
  })

  it('by password needs no choice where there is no enterprise', async () => {
    await openDialog()
    await page.getByRole('tab', { name: 'Password' }).click()
    await field('Cellphone number').fill(PERSONAL)
    await field('Enter your password').fill('welcome-2025')
    await button('Log in').click()
    await button(PERSONAL).waitFor()
    await dialog().waitFor({ state: 'hidden' })
  })

  it('stands when the choice of the account is dismissed, but what wanted it does not go on', async () => {
    await button('Termbase').click()
    await page.getByRole('checkbox').check()
    await signInByCode(MEMBER)
    await page.getByText('Select Account Type').waitFor()
    await page.mouse.click(300, 600)
    await page.keyboard.press('Escape')

    await dialog().waitFor({ state: 'hidden' })
    await button(MEMBER).waitFor()
    // The login stands, but the page wanted before it must not open, as the user has turned away
    // from the dialog. No account type may be stored either.
    expect(path()).toBe('/text-translate')
    expect(await accountType()).toBeNull()
  })

  it('tells of the enterprise also when its dialog was closed before it ended', async () => {
    await openDialog()
    // Holding the answer leaves time to close the dialog while the login is still under way. The
    // menu must later offer the enterprise account, though nobody was there to be asked.
    const answer = app.service.hold('/account/login/phone/checkCode')
    await signInByCode(MEMBER)
    await button('Logging in...').waitFor()
    await page.keyboard.press('Escape')
    await dialog().waitFor({ state: 'hidden' })
    answer()
    await button(MEMBER).click()
    await page.getByRole('menuitem', { name: 'Enterprise Account' }).waitFor()
  })

  it('begins again when the login ends before its account is chosen', async () => {
    await openDialog()
    await signInByCode(MEMBER)
    await page.getByText('Select Account Type').waitFor()
    const user = await store<{ expire(): void }>(page, 'userLogin')
    // The login ends while the dialog asks for the account. It has to go back to the phone number,
    // as a choice for a login that no longer exists would mean nothing.
    await user.evaluate(user => user.expire())
    await field('Cellphone number').waitFor()
    expect(await accountType()).toBeNull()
  })

  it('takes numbers of other regions, with as many digits as they have', async () => {
    await openDialog()
    await field('Cellphone number').fill('13800000001')
    await button('Country or region +86').click()
    await page.getByRole('menuitemradio', { name: 'Hong Kong' }).click()
    // Typed without clicking the field, so the focus must have returned to it from the list. The
    // hyphen and the space are dropped and the digits cut to eight: "5123-4567 89" becomes
    // "51234567", with nothing left of the number before.
    await page.keyboard.type('5123-4567 89')
    expect(await field('Cellphone number').inputValue()).toBe('51234567')

    await button('Country or region +852').click()
    // The key belongs to the list once that has the focus, before to the dialog.
    await expect.poll(() => page.evaluate(() => document.activeElement?.role)).toBe('menuitemradio')
    // Escape must close only the list of regions. If it closed the dialog too, the sign-in that
    // follows would find no fields.
    await page.keyboard.press('Escape')
    await signInByCode('51234567')
    await button('51234567').waitFor()
  })
})

describe('what goes wrong is told', () => {
  const SEND = '/account/login/phone/sendMsgCode'
  const BY_CODE = '/account/login/phone/checkCode'
  const BY_PASSWORD = '/account/login/account/byPwd'

  it('before anything is sent', async () => {
    await button('Log in/Register').click()
    await button('Send').click()
    await page.getByText('Check relevant agreements first').waitFor()

    // Each row passes the check that stopped the one before: no number, one with ten digits, and a
    // full one that still lacks the code.
    for (const [typed, message] of [
      ['', 'Cellphone number is a required field'],
      ['1380000000', 'Enter a valid cellphone number'],
      [PERSONAL, 'Verification code is a required field'],
    ] as const) {
      await field('Cellphone number').fill(typed)
      await button('Log in').click()
      await page.getByRole('alert').getByText(message).waitFor()
    }
    await field('Verification code').fill('12345')
    await button('Log in').click()
    await page.getByText('Verification code must be 6 digits').waitFor()
    // Six digits have the right form, but no code was ever requested. The code is therefore called
    // incorrect without asking the service, as the empty list of requests confirms.
    await field('Verification code').fill('123456')
    await page.getByRole('checkbox').check()
    await button('Log in').click()
    await page.getByText('Incorrect Verification Code').waitFor()
    expect(app.service.requests(SEND).concat(app.service.requests(BY_CODE))).toEqual([])
  })

  it('when no code is sent', async () => {
    await openDialog()
    await field('Cellphone number').fill(PERSONAL)
    // Each steer applies to the next request only. The button is looked up by the exact name
    // "Send", so a failure that began the countdown would make the next click fail.
    for (const [steer, message] of [
      [{ code: '210102' }, 'Too many requests. Please wait'],
      [{ code: '210101' }, '请输入正确的手机号'],
      [{ status: 502 }, 'Network error'],
    ] as const) {
      app.service.next(SEND, steer)
      await button('Send').click()
      await page.getByText(message).waitFor()
    }
    // After three failures an ordinary request must still work, without a new dialog.
    await requestCode(PERSONAL)
  })

  it('when a code is refused', async () => {
    await openDialog()
    // The code is requested once and stays in its field through all the failures. The last click,
    // with no steer, has to succeed with that same code.
    await field('Verification code').fill(await requestCode(PERSONAL))
    for (const [steer, message] of [
      [{ code: '210105' }, 'Incorrect Verification Code'],
      [{ code: '210106' }, 'Verification code expired'],
      [{ code: '910000', desc: 'The service is being moved' }, 'The service is being moved'],
      [{ drop: 'before' }, 'Network error'],
    ] as const) {
      app.service.next(BY_CODE, steer)
      await button('Log in').click()
      await page.getByText(message).waitFor()
    }
    await button('Log in').click()
    await button(PERSONAL).waitFor()
  })

  it('when a password is refused', async () => {
    await openDialog()
    await page.getByRole('tab', { name: 'Password' }).click()
    await field('Cellphone number').fill(PERSONAL)
    await field('Enter your password').fill('welcome-2025')
    // Measures the dialog and one of its tabs. Comparing them after each message shows that an
    // error neither resizes the dialog nor pushes its content about.
    const places = async () =>
      Promise.all(
        [dialog(), page.getByRole('tab', { name: 'Password' })].map(one => one.boundingBox()),
      )
    const before = await places()
    for (const [steer, message] of [
      [{ code: '220204' }, 'Incorrect Account or Password'],
      [{ code: '910000', desc: 'The service is being moved' }, 'The service is being moved'],
      [{ status: 500 }, 'Network error'],
    ] as const) {
      app.service.next(BY_PASSWORD, steer)
      await button('Log in').click()
      await page.getByText(message).waitFor()
      expect(await places()).toEqual(before)
    }
    await button('Log in').click()
    await button(PERSONAL).waitFor()
  })
})

it('logs in with a code that reaches the phone before its request is answered', async () => {
  const phone = '13900000077'
  await openDialog()
  await field('Cellphone number').fill(phone)
  // The service makes the code at once but its answer is kept back, as when a message overtakes a
  // slow connection.
  const answer = app.service.hold('/account/login/phone/sendMsgCode')
  await button('Send').click()
  // Polls the service until the code exists, since the click returns before the request has
  // arrived there.
  const code = await until(() => app.service.accounts.code(phone))
  await field('Verification code').fill(code)
  await button('Log in').click()
  // Released only after Log in was pressed, so the dialog has to accept a code while it does not
  // yet know that one was sent.
  answer()
  await button(phone).waitFor()
})

it('lets a code be sent again after a minute, and at once in a new dialog', async () => {
  // The clock is replaced before the dialog opens, so its countdown runs on the time of the test
  // and a minute passes at once.
  await page.clock.install()
  await openDialog()
  await requestCode(PERSONAL)
  await page.clock.runFor(1000)
  expect(await page.getByText(/Send it again/).isDisabled()).toBe(true)
  // Together with the second before, 61 seconds have gone by, enough for the countdown to end and
  // the button to be called "Send" again.
  await page.clock.runFor(60_000)
  expect(await button('Send').isEnabled()).toBe(true)

  await requestCode(PERSONAL)
  await page.keyboard.press('Escape')
  await dialog().waitFor({ state: 'hidden' })
  await openDialog()
  // The countdown belongs to the dialog and not to the number: closed right after a request, it
  // opens again with the button free.
  expect(await button('Send').isEnabled()).toBe(true)
})

it('leaves passwords and registrations to the website', async () => {
  for (const [link, address] of [
    ['Forgot password?', '/web/reset-password'],
    ['Register now', '/web/register?redirect=%2Ftext-translate'],
  ] as const) {
    // Following a link closes the dialog, so each round has to open it again.
    await openDialog()
    await page.getByRole('tab', { name: 'Password' }).click()
    await button(link).click()
    await dialog().waitFor({ state: 'hidden' })
    const { links } = await app.shell.opened()
    // Looks at the newest link handed to the system. For the registration it also carries the
    // present route, with its slash encoded as %2F, so the website knows where to lead back.
    expect(links.at(-1)).toContain(address)
  }
})

describe('a login that takes the service long to check', () => {
  const CHECK = '/account/userinfo/query/baseInfo'

  // Loads the page again for a signed-in user while the check of the login is held back, and
  // returns the function that lets the answer go. The page has by then opened as if nobody were
  // signed in.
  async function restart() {
    await signIn(app, page, MEMBER)
    const answer = app.service.hold(CHECK)
    // Signing in may have caused checks already, so they are counted first and one more is
    // awaited. Moving the clock before that request is out would test nothing.
    const checks = app.service.requests(CHECK).length
    // Installed before the reload, so that the waiting of the new page is governed by this clock
    // from its start.
    await page.clock.install()
    await page.reload()
    await expect.poll(() => app.service.requests(CHECK).length).toBe(checks + 1)
    // Longer than the window waits before it opens without the login.
    await page.clock.fastForward(5000)
    await button('Log in/Register').waitFor()
    return answer
  }

  it('is waited for by what needs it', async () => {
    const answer = await restart()
    await button('Termbase').click()
    answer()
    await button(MEMBER).waitFor()
    await expect.poll(path).toBe('/terminology-database')
    // The wish waited for the answer and was then carried out, so there was no need to ask for a
    // login.
    expect(await dialog().count()).toBe(0)
  })

  it('is not waited for too long, and still goes on', async () => {
    const answer = await restart()
    await button('Termbase').click()
    // Another five seconds use up the patience of the click as well, and the dialog opens. The
    // late answer must still close it and lead to the page wanted.
    await page.clock.fastForward(5000)
    await dialog().waitFor()
    answer()
    await dialog().waitFor({ state: 'hidden' })
    await expect.poll(path).toBe('/terminology-database')
  })

  it('closes the login dialog without a question', async () => {
    const answer = await restart()
    await button('Log in/Register').click()
    await dialog().waitFor()
    answer()
    await button(MEMBER).waitFor()
    await dialog().waitFor({ state: 'hidden' })
    // The account chosen before the reload still holds, so the user is not asked for it a second
    // time.
    expect(await accountType()).toBe('MEMBER')
  })
})

describe('the account menu', () => {
  it('ends live work before it signs out, and leaves a page that needs the login', async () => {
    await signIn(app, page, PERSONAL)
    await button('Termbase').click()
    await expect.poll(path).toBe('/terminology-database')
    await startTask(page)
    // Listens before the menu is used, as a message that came earlier would be missed. Its text
    // says that the task was stopped while the user was still signed in, which is the order
    // wanted.
    const stopped = page.waitForEvent('console', message =>
      message.text().startsWith('stopped: logout, signed in'),
    )
    await button(PERSONAL).click()
    // The double click stands for an impatient user: the second press must not disturb the
    // sign-out that the first has begun.
    await page.getByRole('menuitem', { name: 'Log out' }).dblclick()
    await stopped
    await button('Log in/Register').waitFor()
    await expect.poll(path).toBe('/text-translate')

    await signIn(app, page, PERSONAL)
    // The menu was open when the user left. After the next sign-in it must be closed, so its state
    // may not outlast the user.
    expect(await button(PERSONAL).getAttribute('aria-expanded')).toBe('false')
  })

  it('switches between the accounts with a fresh page that is still signed in', async () => {
    await signIn(app, page, MEMBER)
    expect(await accountType()).toBe('MEMBER')
    await button(MEMBER).click()
    // The wait for the load begins before the click that causes it, or a quick reload could be
    // over before anyone listens.
    const loaded = page.waitForEvent('load')
    await page.getByRole('menuitem', { name: 'Personal Account' }).click()
    await loaded
    await button(MEMBER).click()
    // The menu now offers the other account, which shows that the fresh page knows both the user
    // and the switch.
    await page.getByRole('menuitem', { name: 'Enterprise Account' }).waitFor()
    expect(await accountType()).toBe('personal')
  })
})
