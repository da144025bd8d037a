/** What a gloss can do for a wished style: leave out filler, or take the more formal word. */
const concise = /简洁|精简|concise|brief|shorter/i
const formal = /学术|正式|formal|academic/i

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
const replaceable = /\b(big|buy|but|get|help|mum|dad|need|show|think)\b|但是|所以|帮助|因为/g

export function styled(text: string, instruction: string) {
  const short = concise.test(instruction) ? text.replace(filler, '') : text
  return formal.test(instruction) ? short.replace(replaceable, word => formalWords[word]!) : short
}
