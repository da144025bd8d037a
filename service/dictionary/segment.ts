/** Cuts a text without spaces into words so that they are, taken together, the least rare ones. */
export function segmentWords(
  text: string,
  isWord: (text: string) => boolean,
  rarity: (word: string) => number,
) {
  const characters = [...text]
  const best = [{ cost: 0, length: 0 }]
  for (let end = 1; end <= characters.length; end++) {
    best[end] = { cost: Number.POSITIVE_INFINITY, length: 1 }
    for (let length = 1; length <= Math.min(LONGEST, end); length++) {
      const word = characters.slice(end - length, end).join('')
      if (length > 1 && !isWord(word)) continue
      const cost = best[end - length]!.cost + rarity(word) + WORD
      if (cost < best[end]!.cost) best[end] = { cost, length }
    }
  }
  const words: string[] = []
  for (let end = characters.length; end > 0; end -= best[end]!.length) {
    words.unshift(characters.slice(end - best[end]!.length, end).join(''))
  }
  return words
}

const LONGEST = 8
/** What one more word costs, so that long words win over their parts. */
const WORD = 3
