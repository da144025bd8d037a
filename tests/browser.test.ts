/*
 * Opens the built pages in an ordinary Chromium, without the desktop shell, against a local
 * service. It first goes through the navigation signed out, then signs in and follows a link to
 * another service.
 */
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright-core'
import { preview } from 'vite'
import { expect, it } from 'vitest'
import { findChromium } from '../host/program'
import { startService } from '../service/server'
import { signIn } from './page-stores'

it('shows a navigation of its own in a plain browser, which leads to the other services signed in', async () => {
  const root = fileURLToPath(new URL('../dist', import.meta.url))
  const service = await startService({ port: 0 })
  const site = await preview({ root, build: { outDir: 'screens' }, preview: { port: 0 } })
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: [
      `--ignore-certificate-errors-spki-list=${service.certificate.spki}`,
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
  })
  const context = await browser.newContext({ locale: 'en-US' })
  // Has to be set before the page's own scripts run, since the port is only known now.
  await context.addInitScript(`globalThis.localServiceHost = '127.0.0.1:${service.port}'`)
  const page = await context.newPage()
  await page.goto(`${site.resolvedUrls?.local[0]}main.html`)

  await page.getByRole('button', { name: 'User Feedback' }).click()
  await page.getByText('Log in first').waitFor()
  await page.getByRole('button', { name: 'Doc', exact: true }).click()
  await expect.poll(() => page.url()).toContain('#/doc-translate')

  await signIn({ service: service.control }, page, '13800000001')
  // The wait starts before the click, so a popup that opens at once isn't missed.
  const opened = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Dubora' }).click()
  await (await opened).waitForURL('**/web/subtitles')
  // Exactly one token was asked for, so the signed-out click above asked for none.
  expect(service.control.requests('/business/v1/createLoginToken')).toHaveLength(1)

  await browser.close()
  await site.close()
  await service.close()
})
