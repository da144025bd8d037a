import createPurifier from 'dompurify'
import { Marked, type MarkedExtension } from 'marked'

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')

/** A picture's address can carry the user's text away as soon as it is loaded: only its name is shown. */
const image = ({ text }: { text: string }) => escaped(text)

const options: MarkedExtension = { gfm: true, breaks: true, renderer: { image } }
const withHtml = new Marked(options)
const withoutHtml = new Marked(options, {
  renderer: { html: ({ text }) => escaped(text) },
})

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
})
purifier.addHook('afterSanitizeAttributes', element => {
  if (element.tagName !== 'A') return
  // The shell sends what would open a window to the system browser.
  element.setAttribute('target', '_blank')
  element.setAttribute('rel', 'noreferrer')
})

export interface MarkdownBlock {
  source: string
  html: string
}

/**
 * Markdown as safe HTML, paragraph by paragraph. While a text streams in, all but its last blocks stay
 * as they were: hand over the blocks from before and only the new ones are made.
 */
export function renderMarkdown(
  text: string,
  before: readonly MarkdownBlock[] = [],
  literalHtml = false,
): MarkdownBlock[] {
  const marked = literalHtml ? withoutHtml : withHtml
  try {
    return marked
      .lexer(text)
      .filter(({ type }) => type !== 'space')
      .map((token, place) => {
        const known = before[place]
        if (known?.source === token.raw) return known
        return { source: token.raw, html: purifier.sanitize(marked.parser([token])) }
      })
  } catch (error) {
    console.warn('The Markdown stays as it is:', error)
    return [{ source: text, html: escaped(text) }]
  }
}
