/** A text on its way through a dictionary, in the order of the text. */
export interface Token {
  kind: 'word' | 'mark' | 'line'
  text: string
  /** Whether the dictionary knew the word; numbers and marks count for neither side. */
  known?: boolean
}

const parts = /[\p{L}\p{M}]+(?:['’-][\p{L}\p{M}]+)*|\d+(?:[.,:/]\d+)*%?|\n|[^\S\n]+|./gu

export function tokenise(text: string): Token[] {
  const tokens: Token[] = []
  for (const [part] of text.matchAll(parts)) {
    if (part === '\n') tokens.push({ kind: 'line', text: part })
    else if (/^[\p{L}\p{M}\d]/u.test(part)) tokens.push({ kind: 'word', text: part })
    else if (part.trim()) tokens.push({ kind: 'mark', text: part })
  }
  return tokens
}

export const isWord = ({ kind, text }: Token) => kind === 'word' && !/^\d/.test(text)

const fullWidth = '，。！？：；（）、“”《》「」…'
const halfWidth = [',', '.', '!', '?', ':', ';', '(', ')', ',', '"', '"', '"', '"', '"', '"', '…']
const toFullWidth = new Map([...',.!?:;()'].map((mark, index) => [mark, fullWidth[index]!]))
const toHalfWidth = new Map([...fullWidth].map((mark, index) => [mark, halfWidth[index]!]))

const opening = /^[([{“‘《「¿¡$€£#@]$/

/** Writes words with spaces between them and the marks of European languages. */
export function writeSpaced(tokens: Token[]) {
  let text = ''
  let quoted = false
  let glued = true
  for (const token of tokens) {
    const written = token.kind === 'mark' ? (toHalfWidth.get(token.text) ?? token.text) : token.text
    if (!written) continue
    const opensQuote = written === '"' && !quoted
    if (written === '"') quoted = !quoted
    const opens = opensQuote || opening.test(written)
    const attached = glued || token.kind === 'line' || (token.kind === 'mark' && !opens)
    text += attached ? written : ` ${written}`
    glued = opens || token.kind === 'line' || /^[-–/'’_]$/.test(written)
  }
  return text.replace(/^\P{L}*\p{Ll}/u, start => start.toUpperCase())
}

/** Writes words as Chinese and Japanese do: only foreign words and numbers keep spaces between them. */
export function writeUnspaced(tokens: Token[]) {
  let text = ''
  for (const token of tokens) {
    const written = token.kind === 'mark' ? (toFullWidth.get(token.text) ?? token.text) : token.text
    const foreign = /[\p{Script=Latin}\d]$/u.test(text) && /^[\p{Script=Latin}\d]/u.test(written)
    text += foreign ? ` ${written}` : written
  }
  return text
}
