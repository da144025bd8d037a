import type { Page } from 'playwright-core'

/** Chooses files on the disk as the system's dialog does: the page reads them when it needs them. */
export async function chooseFiles(page: Page, files: string[], area: string) {
  const selector = `${area} input[type=file]`
  // So that the same file can be chosen again.
  await page.locator(selector).evaluate((input: HTMLInputElement) => {
    input.value = ''
  })
  const session = await page.context().newCDPSession(page)
  const { root } = await session.send('DOM.getDocument')
  const { nodeId } = await session.send('DOM.querySelector', { nodeId: root.nodeId, selector })
  await session.send('DOM.setFileInputFiles', { files, nodeId })
  await session.detach()
}
