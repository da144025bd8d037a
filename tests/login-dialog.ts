import type { Page } from 'playwright-core'

/** Signs in with the dialog that has opened by itself, and chooses the account if there are two. */
export async function logInAsAsked(page: Page, phone: string, account?: 'Personal' | 'Enterprise') {
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('checkbox').check()
  await dialog.getByRole('tab', { name: 'Password' }).click()
  await dialog.getByRole('textbox', { name: 'Cellphone number' }).fill(phone)
  await dialog.getByRole('textbox', { name: 'Enter your password' }).fill('welcome-2025')
  await dialog.getByRole('button', { name: 'Log in' }).click()
  if (!account) return
  await dialog.getByText(`${account} Account`).click()
  await dialog.getByRole('button', { name: 'Confirm' }).click()
}
