/** Turns the user's text into talking points, in the user's own words: it can only arrange them. */

export const retryReasons = ['not_match_context', 'missing_info', 'not_factual'] as const
export type RetryReason = (typeof retryReasons)[number]

const LIMIT = 1000

const headings = {
  en: {
    first: 'Talking points',
    not_match_context: 'Talking points, the latest context first',
    missing_info: 'Talking points in detail',
    not_factual: 'Talking points, word for word',
  },
  zh: {
    first: '要点',
    not_match_context: '要点（最近的背景在前）',
    missing_info: '详细要点',
    not_factual: '要点（逐字引用）',
  },
}

export function frameworkOf(text: string, reason?: RetryReason) {
  const language = /\p{Script=Han}/u.test(text) ? 'zh' : 'en'
  const separator =
    reason === 'missing_info' ? /(?<=[.!?;,。！？；，\n])\s*/ : /(?<=[.!?。！？\n])\s*/
  const points = text
    .split(separator)
    .map(point => point.trim())
    .filter(Boolean)
  if (reason === 'not_match_context') points.reverse()
  const lines = points.map((point, place) => {
    const said = reason === 'not_factual' ? `“${point}”` : point
    return `${place + 1}. ${said}`
  })
  return [`${headings[language][reason ?? 'first']}:`, ...lines].join('\n').slice(0, LIMIT)
}

/** The points of a framework without their heading and numbers. */
export const pointsOf = (framework: string) =>
  framework
    .split('\n')
    .filter(line => /^\s*(\d+[.、]|[-*•])/.test(line))
    .map(line => line.replace(/^\s*(\d+[.、]|[-*•])\s*/, ''))
