import { chineseToEnglish, englishToChinese, writeChinese } from './chinese'
import { languageOf, scriptOfCode } from './languages'
import { englishToListed, isListed, listedToEnglish } from './listed-words'
import { isWord, type Token, writeSpaced, writeUnspaced } from './tokens'

/**
 * Translates word for word by the installed dictionaries. The result has one text for each sentence;
 * joined they are the whole. It is a reading aid, no translation, and it says so where it knows too little.
 */
export async function glossSentences(
  text: string,
  source: string,
  target: string,
): Promise<string[]> {
  const from = languageOf(source)
  const to = languageOf(target)
  if (from === to) return [to === 'zh' ? await writeChinese(text, scriptOfCode(target)) : text]

  const toTarget = writerOf(to)
  const toEnglish = readerOf(from)
  if (!toTarget || !toEnglish) return [untranslated(text, to)]

  let known = 0
  let unknown = 0
  const glosses: string[] = []
  const sentences = [...new Intl.Segmenter(from, { granularity: 'sentence' }).segment(text)]
  for (const [place, { segment }] of sentences.entries()) {
    const read = from === 'en' ? undefined : await toEnglish(segment)
    const written = to === 'en' && read ? read : await toTarget(read ? writeSpaced(read) : segment)
    for (const token of read ?? written) {
      if (token.known) known++
      else if (isWord(token)) unknown++
    }
    const gloss = joined(written, to, place === sentences.length - 1)
    const isTraditional = to === 'zh' && scriptOfCode(target) === 'traditional'
    glosses.push(isTraditional ? await writeChinese(gloss, 'traditional') : gloss)
  }
  return known < unknown ? [untranslated(text, to)] : glosses
}

function joined(tokens: Token[], language: string, isLast: boolean) {
  if (language === 'zh' || language === 'ja') return writeUnspaced(tokens)
  const text = writeSpaced(tokens)
  return isLast || text.endsWith('\n') ? text : `${text} `
}

type Step = (text: string) => Token[] | Promise<Token[]>

function readerOf(language: string): Step | undefined {
  if (language === 'zh') return chineseToEnglish
  return isListed(language) ? text => listedToEnglish(text, language) : undefined
}

function writerOf(language: string): Step | undefined {
  if (language === 'zh') return englishToChinese
  return isListed(language) ? text => englishToListed(text, language) : undefined
}

function untranslated(text: string, language: string) {
  return language === 'zh'
    ? `［未翻译：本地词典不含此内容］${text}`
    : `[Not translated: no local dictionary] ${text}`
}
