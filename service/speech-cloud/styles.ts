/** What a gloss can do for a wished style: leave out filler, or take the more formal word. */
const concise = /简洁|精简|concise|brief|shorter/i
const formal = /学术|正式|formal|academic/i

const colloquial = /口语|colloquial/i

/**
 * The space before an English word goes with it, so "weather very good" becomes "weather good"
 * with a single space.
 */
const filler = / ?\b(very|really|also|just|so|now|quite)\b|非常|真的|其实|而已|很/gi

const formalWords: Record<string, string> = {
  big: 'large',
  buy: 'purchase',
  but: 'however',
  get: 'obtain',
  help: 'assist',
  mum: 'mother',
  dad: 'father',
  need: 'require',
  show: 'demonstrate',
  think: 'consider',
  但是: '然而',
  所以: '因此',
  帮助: '协助',
  因为: '由于',
}
/**
 * Must list the same words as `formalWords`, or "undefined" would end up in the text. Capitalised
 * words stay as they are.
 */
const replaceable = /\b(big|buy|but|get|help|mum|dad|need|show|think)\b|但是|所以|帮助|因为/g

/**
 * Applied in order: "it is not" becomes "it isn't" before the rule for "it is" can match.
 */
const shortForms: [RegExp, string][] = [
  [/\b(is|are|was|were|do|does|did|has|have|had|could|would|should) not\b/gi, "$1n't"],
  [/\b(I) am\b/g, "$1'm"],
  [/\b(we|you|they) are\b/gi, "$1're"],
  [/\b(it|he|she|that|there) is\b/gi, "$1's"],
  [/\b(I|we|you|they|he|she|it) will\b/gi, "$1'll"],
  [/我们/g, '咱们'],
  [/什么/g, '啥'],
]

/**
 * A colloquial wish overrides the others; concise and formal combine, filler going first.
 */
export function styled(text: string, instruction: string) {
  if (colloquial.test(instruction)) {
    return shortForms.reduce((spoken, [long, short]) => spoken.replace(long, short), text)
  }
  const short = concise.test(instruction) ? text.replace(filler, '') : text
  return formal.test(instruction) ? short.replace(replaceable, word => formalWords[word]!) : short
}
