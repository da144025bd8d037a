import type { Endpoints } from '../endpoints'
import { choice } from '../fields'
import { ok } from '../reply'

/** What a user can say against a summary. */
const reasons = [
  { feedbackTag: '重新生成中文内容', en: 'Summarise in Chinese', zh_CN: '生成中文总结' },
  { feedbackTag: '重新生成英文内容', en: 'Summarise in English', zh_CN: '生成英文总结' },
  { feedbackTag: '内容过长', en: 'Too long', zh_CN: '内容过长' },
  { feedbackTag: '遗漏重点', en: 'Key points are missing', zh_CN: '遗漏重点' },
]

/** Seconds that one session of a kind may last. */
const limits = { earphone_simul: 7200 }

/** Settings of the service that clients ask for by their key. */
export function registerConfiguration({ business }: Endpoints) {
  business('/business/v1/queryConfig', ({ fields, language }) => {
    const key = choice(fields, 'settingKey', ['AI-SUMMARY-FEEDBACK-CONFIG', 'transTimeLimit'])
    if (key === 'transTimeLimit') return ok({ [key]: limits })
    return ok({
      [key]: reasons.map(reason => ({ feedbackTag: reason.feedbackTag, desc: reason[language] })),
    })
  })
}
