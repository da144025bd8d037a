const characters = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

/** The first `limit` units of a text, without part of a character at the end: an emoji may take a dozen. */
export function cutText(text: string, limit: number) {
  if (text.length <= limit) return text
  const end = characters.segment(text).containing(limit)?.index
  return text.slice(0, end || limit)
}
