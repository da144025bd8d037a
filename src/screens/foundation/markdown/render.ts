import createPurifier from 'dompurify'
import { Marked, type Token, type Tokens } from 'marked'

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

/** A picture's address can carry the user's text away as soon as it is loaded: only its name is shown. */
const image = ({ text }: { text: string }) => escaped(text)

/** What looks like HTML may be a `List<String>`; a break or an index in a formula can be nothing else. */
const html = ({ text }: { text: string }) =>
  escaped(text).replace(/&lt;(br\s*\/?|\/?su[bp])>/gi, '<$1>')

const marked = new Marked({ gfm: true, breaks: true, renderer: { image, html } })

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
  /** What stands in the block, or before its rows. */
  html: string
  /** A list or a table may have thousands of rows, of which each piece of a growing text adds a few. */
  rows?: Rows
}

interface Rows {
  kind: 'ol' | 'ul' | 'table'
  /** The number of an ordered list's first entry. */
  start?: number
  /** A list with space between its entries draws all of them differently. */
  isLoose: boolean
  html: string[]
}

/**
 * Markdown as safe HTML, paragraph by paragraph. While a text streams in, all but its last blocks stay
 * as they were, and of those all but the last row: hand over the blocks from before and only what is
 * new is made.
 */
export function renderMarkdown(
  text: string,
  before: readonly MarkdownBlock[] = [],
): MarkdownBlock[] {
  const last = continues(text, before) ? before.at(-1) : undefined
  const blocks = last ? before.slice(0, -1) : []
  let start = last?.start ?? 0
  try {
    for (const token of marked.lexer(text.slice(start))) {
      const known = before[blocks.length]
      if (known?.source === token.raw && known.start === start) blocks.push(known)
      else if (hasRows(token)) blocks.push({ start, ...renderRows(token, known) })
      else if (token.type !== 'space') {
        blocks.push({ source: token.raw, start, html: toHtml(token) })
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

const toHtml = (token: Token) => purifier.sanitize(marked.parser([token]))

type TokenWithRows = Tokens.List | Tokens.Table
/** Shorter ones are quicker drawn whole. */
const LONG = 100
const rowsOf = (token: TokenWithRows) => (token.type === 'list' ? token.items : token.rows)
const hasRows = (token: Token): token is TokenWithRows =>
  ['list', 'table'].includes(token.type) && rowsOf(token as TokenWithRows).length > LONG

function renderRows(
  token: TokenWithRows,
  known: MarkdownBlock | undefined,
): Omit<MarkdownBlock, 'start'> {
  const isLoose = token.type === 'list' && token.loose
  const isGrowing = known?.rows?.isLoose === isLoose && token.raw.startsWith(known.source)
  // The last row that was there may have been cut in the middle of a word.
  const settled = isGrowing ? (known.rows?.html.slice(0, -1) ?? []) : []
  const rest =
    token.type === 'list'
      ? { ...token, items: token.items.slice(settled.length) }
      : { ...token, rows: token.rows.slice(settled.length) }
  const template = document.createElement('template')
  template.innerHTML = toHtml(rest)
  const element = template.content.firstElementChild
  const body = token.type === 'list' ? element : element?.querySelector('tbody')
  const rows = [...settled, ...Array.from(body?.children ?? [], row => row.innerHTML)]
  return {
    source: token.raw,
    html: element?.querySelector('thead')?.innerHTML ?? '',
    rows: {
      kind: token.type === 'table' ? 'table' : token.ordered ? 'ol' : 'ul',
      ...(token.type === 'list' && token.ordered && { start: Number(token.start) }),
      isLoose,
      html: rows,
    },
  }
}
