/*
 * Writes to the system's clipboard by composing JavaScript and running it in the browser's hub
 * page, with text and contents placed in the code as JSON.
 */
import { offered } from './not-offered'
import { browser } from './runtime'

type Content = string | Blob

/** What is copied at once, by its types. */
export class ClipboardItem {
  readonly #contents: Record<string, Content | Promise<Content>>

  constructor(contents: Record<string, Content | Promise<Content>>) {
    this.#contents = contents
  }

  get types() {
    return Object.keys(this.#contents)
  }

  /**
   * A content may be a promise. Only undefined counts as missing, so empty text is still a
   * content.
   */
  async getType(type: string) {
    const content = await this.#contents[type]
    if (content === undefined) throw new Error(`The clipboard item has no ${type}`)
    return typeof content === 'string' ? new Blob([content], { type }) : content
  }
}

async function inHub(expression: string) {
  return (await browser).inHub(expression)
}

async function toDataUrl(item: ClipboardItem, type: string) {
  const bytes = Buffer.from(await (await item.getType(type)).arrayBuffer())
  return [type, `data:${type};base64,${bytes.toString('base64')}`]
}

/** The system's clipboard, by way of the hub page. */
export const clipboard = offered('clipboard', {
  async writeText(text: string) {
    await inHub(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
  },
  async write(items: ClipboardItem[]) {
    const urls = await Promise.all(
      items.map(item => Promise.all(item.types.map(type => toDataUrl(item, type)))),
    )
    // This code runs in the page, where ClipboardItem is the browser's own class. Binary contents
    // can't be part of JSON, so they arrive as data URLs and fetch turns them back into blobs.
    await inHub(`navigator.clipboard.write(${JSON.stringify(urls)}.map(item =>
      new ClipboardItem(Object.fromEntries(item.map(([type, url]) =>
        [type, fetch(url).then(response => response.blob())])))))`)
  },
})
