import createPurifier from 'dompurify'
import { Marked, type Tokens } from 'marked'

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

/** A picture's address can carry the user's text away as soon as it is loaded: only its name is shown. */
const image = ({ text }: { text: string }) => escaped(text)

const isElement = (name: string) => !(document.createElement(name) instanceof HTMLUnknownElement)

/** What is no element, as in `List<String>` or `a<b and c>d`, shows as it is written. */
const html = ({ text }: { text: string }) =>
  text.replace(/<(?!!--)\/?([a-z][a-z\d]*(?=\s*\/?>|\s+[\w-]+=))?/g, (start, name?: string) =>
    name && isElement(name) ? start : escaped(start),
  )

/** A break or an index in a formula can be nothing else. */
const literalHtml = ({ text }: { text: string }) =>
  escaped(text).replace(/&lt;(br\s*\/?|\/?su[bp])>/gi, '<$1>')

/** Behind a `<code>` that nothing closes, what looks like HTML would get lost. */
const text = (token: Tokens.Text | Tokens.Escape) =>
  'escaped' in token && token.escaped ? token.text.replaceAll('<', '&lt;') : false

/** What would take all words behind it along, as in "what a <script> tag does". */
const UNCLOSED =
  /<(?=(audio|iframe|noembed|noframes|noscript|plaintext|script|style|template|textarea|title|video|xmp)\b(?!.*<\/\1>))/gis

const options = { gfm: true, breaks: true }
const marked = new Marked({ ...options, renderer: { image, text, html } })
const literalMarked = new Marked({ ...options, renderer: { image, text, html: literalHtml } })

/** Text that a service wrote may look like ours but must neither run, restyle the page nor ask for input. */
const purifier = createPurifier(window)
purifier.setConfig({
  USE_PROFILES: { html: true },
  FORBID_TAGS: [
    'style',
    'img',
    'picture',
    'form',
    'input',
    'button',
    'select',
    'textarea',
    'dialog',
    'audio',
    'video',
  ],
  FORBID_ATTR: ['background', 'style', 'class', 'id', 'name', 'popover'],
  ALLOWED_URI_REGEXP: /^(https?|mailto):/i,
  // Else they would have to be addresses, too.
  ADD_URI_SAFE_ATTR: ['align', 'start'],
})
purifier.addHook('afterSanitizeAttributes', element => {
  if (element.tagName !== 'A') return
  // The shell sends what would open a window to the system browser.
  element.setAttribute('target', '_blank')
  element.setAttribute('rel', 'noreferrer')
})

export interface MarkdownBlock {
  source: string
  /** Where it begins in the text. */
  start: number
  html: string
}

/**
 * Markdown as safe HTML, paragraph by paragraph. While a text streams in, all but its last blocks stay
 * as they were: hand over the blocks from before and only what is new is read and made. HTML in the text
 * formats it, or shows as it is written if it `isLiteral`.
 */
export function renderMarkdown(
  text: string,
  before: readonly MarkdownBlock[] = [],
  isLiteral = false,
): MarkdownBlock[] {
  const markdown = isLiteral ? literalMarked : marked
  const last = continues(text, before) ? before.at(-1) : undefined
  const blocks = last ? before.slice(0, -1) : []
  let start = last?.start ?? 0
  try {
    for (const token of markdown.lexer(text.slice(start))) {
      const known = before[blocks.length]
      if (known?.source === token.raw && known.start === start) blocks.push(known)
      else if (token.type !== 'space') {
        const html = markdown.parser([token]).trim().replace(UNCLOSED, '&lt;')
        blocks.push({ source: token.raw, start, html: purifier.sanitize(html) })
      }
      start += token.raw.length
    }
    return blocks
  } catch (error) {
    console.warn('The Markdown stays as it is:', error)
    return [{ source: text, start: 0, html: escaped(text) }]
  }
}

/** Gives an address a name, for use anywhere below. */
const LINK_DEFINITION = /^ {0,3}\[[^\]]+\]:/m

/** Whether only the last of the blocks can have changed, so that the text before it need not be read again. */
const continues = (text: string, before: readonly MarkdownBlock[]) =>
  before.every(({ source, start }) => text.startsWith(source, start)) && !LINK_DEFINITION.test(text)
