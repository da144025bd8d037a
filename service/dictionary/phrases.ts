/*
 * Walks once through the tokens and puts a single known token in place of the longest phrase that
 * `lookUp` finds. A phrase is a run of at most four neighbouring words; any other token ends it.
 * `lookUp` is asked again for the phrase it has found, so it must give the same answer twice.
 */
import { isWord, type Token } from './tokens'

const LONGEST = 4

/** Replaces words by what `lookUp` finds, the longest phrase first; unknown words stay as they are. */
export function replacePhrases(
  tokens: Token[],
  lookUp: (phrase: string) => string | undefined,
): Token[] {
  const replaced: Token[] = []
  for (let at = 0; at < tokens.length; ) {
    const end = phraseEnd(tokens, at)
    // An empty translation counts as found. At a token that is no word there are no lengths to
    // try, and it passes unchanged.
    const length = lengths(end - at).find(
      length => lookUp(phrase(tokens, at, length)) !== undefined,
    )
    const token = tokens[at]!
    if (length) {
      replaced.push({ kind: 'word', text: lookUp(phrase(tokens, at, length))!, known: true })
    } else {
      replaced.push(isWord(token) ? { ...token, known: false } : token)
    }
    at += length ?? 1
  }
  return replaced
}

function phraseEnd(tokens: Token[], start: number) {
  let end = start
  while (end < tokens.length && end < start + LONGEST && isWord(tokens[end]!)) end++
  return end
}

const lengths = (longest: number) => Array.from({ length: longest }, (_, index) => longest - index)

const phrase = (tokens: Token[], start: number, length: number) =>
  tokens
    .slice(start, start + length)
    .map(({ text }) => text)
    .join(' ')
