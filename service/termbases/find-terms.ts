import type { FormFile } from '../business/form'
import { chineseDictionary } from '../dictionary/cedict'
import { segmentWords } from '../dictionary/segment'
import { isOffice, textsOfOffice } from '../documents/office'
import { textOfPdf } from '../documents/pdf'
import type { TermTexts } from './termbases'

/** Commoner words are no terms; a word's rarity is the logarithm of its place among the commonest. */
const RARE = 8
const MOST_FOUND = 30

/** "提单（bill of lading）": a document that names its translations itself. */
const explained = /(\p{Script=Han}{2,10})\s*[（(]\s*([A-Za-z][A-Za-z ,'-]+?)\s*[）)]/gu

/** The terms of a document: those that it explains itself, and its rarer words as the dictionary has them. */
export async function findTerms({ content }: FormFile, fileType: string): Promise<TermTexts[]> {
  const texts = await textsOf(content, fileType)
  const text = texts.join('\n')
  const dictionary = await chineseDictionary()
  const isWord = (word: string) => dictionary.english(word) !== undefined
  const wordsOf = (run: string) => segmentWords(run, isWord, dictionary.rarity)
  const named = [...text.matchAll(explained)].map(([, run = '', targetText = '']) => ({
    srcText: wordsOf(run).at(-1) ?? run,
    targetText,
  }))
  const plain = text.replaceAll(explained, ' ')
  const chinese = (plain.match(/\p{Script=Han}+/gu) ?? [])
    .flatMap(wordsOf)
    .filter(word => word.length > 1 && dictionary.rarity(word) > RARE)
    .map(srcText => ({ srcText, targetText: dictionary.english(srcText) ?? '' }))
  const english = (plain.match(/[A-Za-z]{5,}/g) ?? []).flatMap(word => {
    const srcText = dictionary.chinese(word.toLowerCase())
    return srcText && dictionary.rarity(srcText) > RARE ? { srcText, targetText: word } : []
  })
  const known = new Set(named.map(({ srcText }) => srcText))
  const found = new Map(
    [...chinese, ...english]
      .filter(({ srcText, targetText }) => targetText && !known.has(srcText))
      .map(term => [term.srcText, term]),
  )
  return [...named, ...found.values()].slice(0, MOST_FOUND)
}

async function textsOf(content: Buffer, fileType: string) {
  if (fileType === 'pdf') return textOfPdf(content)
  // Nobody here can read the old formats.
  return isOffice(fileType) ? textsOfOffice(content, fileType) : []
}
