import { chineseDictionary, type Script } from './cedict'
import { baseForms } from './english-forms'
import { everydayChinese, everydayEnglish } from './everyday'
import { replacePhrases } from './phrases'
import { segmentWords } from './segment'
import { isWord, type Token, tokenise } from './tokens'

/** Everyday words hold together whatever their parts. */
const EVERYDAY_RARITY = 4

export async function chineseToEnglish(text: string): Promise<Token[]> {
  const dictionary = await chineseDictionary()
  const everyday = (word: string) =>
    everydayChinese.get(word) ?? everydayChinese.get(dictionary.written(word, 'simplified') ?? '')
  const english = (word: string) => everyday(word) ?? dictionary.english(word)
  const isKnown = (word: string) => english(word) !== undefined
  const rarity = (word: string) =>
    Math.min(dictionary.rarity(word), everyday(word) === undefined ? Infinity : EVERYDAY_RARITY)
  return tokenise(text).flatMap(token => {
    if (!isWord(token)) return token
    return token.text.split(/(\p{Script=Han}+)/u).flatMap((run): Token[] => {
      if (!run) return []
      if (!/^\p{Script=Han}/u.test(run)) return [{ kind: 'word', text: run }]
      return segmentWords(run, isKnown, rarity).map(word => ({
        kind: 'word',
        text: english(word) ?? word,
        known: isKnown(word),
      }))
    })
  })
}

/** With such a word in it, a phrase is mostly the paraphrase of an idiom. */
const connecting =
  /\b(a|an|the|to|of|in|on|at|for|by|with|from|and|or|is|are|be|it|very|what|how|each|other|one|have|do|not|about|all|so|up|out|as)\b/

/** "looking for" stands in the table as "look for". */
function everydayPhrase(phrase: string) {
  const [first = '', ...rest] = phrase.split(' ')
  if (rest.length === 0) return everydayEnglish.get(phrase)
  return baseForms(first)
    .map(form => everydayEnglish.get([form, ...rest].join(' ')))
    .find(found => found !== undefined)
}

export async function englishToChinese(text: string): Promise<Token[]> {
  const dictionary = await chineseDictionary()
  return replacePhrases(tokenise(writeOut(text)), phrase => {
    if (/^\p{Script=Han}+$/u.test(phrase)) return phrase
    const plain = phrase.toLowerCase()
    const everyday = everydayPhrase(plain)
    if (everyday !== undefined) return everyday
    if (plain.includes(' ')) return connecting.test(plain) ? undefined : dictionary.chinese(plain)
    return (
      (phrase === plain ? undefined : dictionary.chinese(phrase)) ??
      commonest(plain) ??
      dictionary.chinese(plain.replace(/^./, first => first.toUpperCase()))
    )
  })

  /** The likeliest of the words that the form may stand for: "years" is "year", "news" isn't "new". */
  function commonest(word: string) {
    const itself = dictionary.chinese(word)
    if (itself && /(er|est|ly)$/.test(word)) return itself
    const found = baseForms(word).flatMap((form, place) => {
      const chinese = everydayEnglish.get(form) ?? dictionary.chinese(form)
      return chinese ? [{ chinese, cost: dictionary.rarity(chinese) + (place ? 0.5 : 0) }] : []
    })
    return found.sort((one, other) => one.cost - other.cost)[0]?.chinese
  }
}

/** "it's" → "it is", "the dog's bone" → "the dog of bone", which is how Chinese puts it. */
const writeOut = (text: string) =>
  text
    .replaceAll('’', "'")
    .replace(/(\d[\d:]*) ?a\.?m\b\.?/gi, '上午$1点')
    .replace(/(\d[\d:]*) ?p\.?m\b\.?/gi, '下午$1点')
    .replace(/:(\d\d)点/g, '点$1分')
    .replace(/\bcan't\b/gi, 'can not')
    .replace(/\bwon't\b/gi, 'will not')
    .replace(/\blet's\b/gi, 'let us')
    .replace(/n't\b/gi, ' not')
    .replace(/'m\b/gi, ' am')
    .replace(/'re\b/gi, ' are')
    .replace(/'ll\b/gi, ' will')
    .replace(/'ve\b/gi, ' have')
    .replace(/\b(it|that|he|she|what|who|where|there|here|how)'s\b/gi, '$1 is')
    .replace(/(\w)'s\b/g, '$1 of')

/** Writes a Chinese text in the other script. */
export async function writeChinese(text: string, script: Script) {
  const { written, rarity } = await chineseDictionary()
  const isKnown = (word: string) => written(word, script) !== undefined
  return text.replace(/\p{Script=Han}+/gu, run =>
    segmentWords(run, isKnown, rarity)
      .map(word => written(word, script) ?? word)
      .join(''),
  )
}

/** The script of a Chinese text; a text that is the same in both counts as simplified. */
export async function scriptOf(text: string): Promise<Script> {
  const { written } = await chineseDictionary()
  const characters = [...text].filter(one => /\p{Script=Han}/u.test(one))
  const differing = (script: Script) =>
    characters.filter(one => (written(one, script) ?? one) !== one).length
  return differing('simplified') > differing('traditional') ? 'traditional' : 'simplified'
}
