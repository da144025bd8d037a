/*
 * Translates between English and the other languages of the word list, in which a row has one
 * column for each language. Both directions cut the text into tokens and let `replacePhrases`
 * search a table, which is made at its first use and then shared through `tables`. English words
 * are also tried in their base forms, Japanese is first cut into words, and Korean gets a second
 * try without a particle.
 */
import { baseForms } from './english-forms'
import { replacePhrases } from './phrases'
import { segmentWords } from './segment'
import { isWord, type Token, tokenise } from './tokens'
import { type WordListLanguage, wordList, wordListLanguages } from './word-list'

const rows = wordList
  .trim()
  .split('\n')
  .map(row => row.split('|'))
const tables = new Map<string, ReadonlyMap<string, string>>()

/** The list as a table between English and a language; of several words for one, the first counts. */
function table(from: WordListLanguage, to: WordListLanguage) {
  const name = `${from}-${to}`
  const known = tables.get(name)
  if (known) return known
  const made = new Map<string, string>()
  for (const row of rows) {
    const word = row[wordListLanguages.indexOf(from)]
    // A row that lacks this column gives an empty text, which later counts as found, not as
    // unknown.
    const meaning = row[wordListLanguages.indexOf(to)] ?? ''
    if (word && !made.has(word)) made.set(word, meaning)
  }
  tables.set(name, made)
  return made
}

export const isListed = (language: string): language is WordListLanguage =>
  (wordListLanguages as readonly string[]).includes(language)

export const isListedWord = (word: string, language: string) =>
  isListed(language) && table(language, 'en').has(word)

export function englishToListed(text: string, language: WordListLanguage): Token[] {
  const words = table('en', language)
  return replacePhrases(tokenise(text), phrase => {
    const plain = phrase.toLowerCase()
    const form = baseForms(plain).find(form => words.has(form))
    return form === undefined ? undefined : words.get(form)
  })
}

export function listedToEnglish(text: string, language: WordListLanguage): Token[] {
  const words = table(language, 'en')
  const tokens = language === 'ja' ? cutJapanese(tokenise(text), words) : tokenise(text)
  return replacePhrases(tokens, phrase => {
    const plain = phrase.toLowerCase()
    // The whole word goes first, as its last syllable may only look like a particle.
    return words.get(plain) ?? (language === 'ko' ? words.get(withoutParticle(plain)) : undefined)
  })
}

/** Particles and endings that English does without. */
const particles = new Set('はがをにでのもねよかだ')

function cutJapanese(tokens: Token[], words: ReadonlyMap<string, string>) {
  return tokens.flatMap(token => {
    if (!isWord(token)) return token
    // A listed word costs 0 and an unlisted character 5, plus 3 for each piece: a listed pair
    // costs 3, two unlisted characters 16.
    const cut = segmentWords(
      token.text,
      word => words.has(word),
      word => (words.has(word) ? 0 : 5),
    )
    // Particles go after the cut, so that the same character inside a longer listed word survives.
    return cut.filter(word => !particles.has(word)).map((text): Token => ({ kind: 'word', text }))
  })
}

/**
 * Takes off one particle at most: "학교에서" becomes "학교".
 */
const withoutParticle = (word: string) =>
  word.replace(/(에서|은|는|이|가|을|를|도|의|에|와|과)$/, '')
