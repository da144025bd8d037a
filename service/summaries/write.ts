/*
 * Builds the Markdown of a summary from the captions of a record: a count of remarks, the longest
 * ones as points, one quote and a note. Nothing is rephrased. The language of the target decides
 * the fixed words, and for each caption it decides which side is shown.
 */
import { languageOf } from '../dictionary/languages'
import type { LibraryRecord } from '../records/library'
import { type Caption, captionsOf } from '../records/transcript'

const MOST_POINTS = 8
/** A request for another wording gets fewer points. */
const FEWER_POINTS = 4

const words = {
  zh: {
    overview: '概要',
    points: '要点',
    wording: '原话',
    about: (lines: number) => `这段对话共有 ${lines} 句发言。`,
    note: '本地服务只摘录较长的发言，不作归纳。',
  },
  en: {
    overview: 'Overview',
    points: 'Key points',
    wording: 'As it was said',
    about: (lines: number) => `The conversation has ${lines} remarks.`,
    note: 'The local service only picks the longer remarks; it draws no conclusions.',
  },
}

/** The longer remarks of a talk in the wanted language, as Markdown; empty when nothing was said. */
export function writeSummary(record: LibraryRecord, target: string, isRevised: boolean) {
  const captions = captionsOf(record)
  if (captions.length === 0) return ''
  // Any target that isn't Chinese gets the English words.
  const text = words[languageOf(target) === 'zh' ? 'zh' : 'en']
  // A talk may hold captions in both directions. For the target en-US, a remark made in en-US is
  // taken as it was said, and one made in another language by its translation.
  const inTarget = ({ srcLang, srcText, targetText }: Caption) =>
    srcLang === target ? srcText : targetText
  const inOther = ({ srcLang, srcText, targetText }: Caption) =>
    srcLang === target ? targetText : srcText
  // A line break would end the list item or the quote.
  const plain = (line: string) => line.replaceAll('\n', ' ')
  // The first sort picks the longest remarks, measured in the wanted language; the second puts
  // those picked back in order of bg.
  const points = captions
    .toSorted((one, other) => inTarget(other).length - inTarget(one).length)
    .slice(0, isRevised ? FEWER_POINTS : MOST_POINTS)
    .toSorted((one, other) => one.bg - other.bg)
  // The quote is the point with the lowest bg, not the longest one.
  const [first] = points
  return [
    `## ${text.overview}`,
    `${record.content.title ? `**${record.content.title}** — ` : ''}${text.about(captions.length)}`,
    `## ${text.points}`,
    points.map(point => `- ${plain(inTarget(point))}`).join('\n'),
    first && `## ${text.wording}\n\n> ${plain(inOther(first))}`,
    `*${text.note}*`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
