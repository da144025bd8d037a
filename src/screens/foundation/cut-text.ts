/** Made at its first use, since that takes a while. */
let characters: Intl.Segmenter | undefined

/** The first `limit` units of a text, without part of a character at the end: an emoji may take a dozen. */
export function cutText(text: string, limit: number) {
  if (text.length <= limit) return text
  characters ??= new Intl.Segmenter(undefined, { granularity: 'grapheme' })
  const end = characters.segment(text).containing(limit)?.index
  return text.slice(0, end ?? limit)
}
