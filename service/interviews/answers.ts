import packaged from './answers.json'

export type AnswerLanguage = 'zh' | 'en'

const answers: Record<string, Record<AnswerLanguage, string> | undefined> = packaged

const unknown = {
  en: 'The local service hears that somebody speaks, but it only knows the questions of its own packaged interview.',
  zh: '本地服务能听到有人说话，但只认识自带面试录音中的问题。',
}

const fromNotes = { en: 'From your notes', zh: '来自你的准备' }

/** What to say to a question, with one point of what the user has prepared. */
export function answerTo(question: string, language: AnswerLanguage, point?: string) {
  const answer = answers[question]?.[language]
  if (!answer) return unknown[language]
  return point ? `${answer}\n\n**${fromNotes[language]}:** ${point}` : answer
}
