/*
 * Takes in ratings of translations through one open endpoint and keeps them in the store. A call
 * is checked in full before anything is looked up or changed; then it either revises the caller's
 * own entry or adds one under a fresh id. The function that registration returns reads the same
 * kept list, so it shows later changes too.
 */
import { randomUUID } from 'node:crypto'
import type { Endpoints } from '../endpoints'
import { choice, type Fields, filledText, number, optionalText, text, texts } from '../fields'
import { GONE, INVALID, ok, Refusal } from '../reply'

export interface Feedback {
  feedbackId: string
  owner: string
  fields: Fields
}

/** All who rate without an account. */
const VISITOR = 'visitor'
const WITHDRAWN = 0
const LIKE = 1
const DISLIKE = 2

/** Ratings of translations; a later call with the same id revises the rating. */
export function registerFeedback({ openBusiness, store }: Endpoints) {
  const kept = store.keep('feedback', () => ({ feedback: [] as Feedback[] }))

  openBusiness('/business/v1/webTextFeedback', ({ fields, account }) => {
    check(fields, account?.userid)
    const owner = account?.userid ?? VISITOR
    const { feedback } = kept.value
    // The owner must match as well as the id, so knowing the id of another user's rating isn't
    // enough to revise it.
    const known = feedback.find(one => one.owner === owner && one.feedbackId === fields.feedbackId)
    if (fields.feedbackId && !known) throw new Refusal(GONE, 'The feedback is gone')
    const entry = known ?? { feedbackId: randomUUID().replaceAll('-', ''), owner, fields }
    // The fields are replaced whole, not merged, so a revision has to send everything again.
    entry.fields = fields
    if (!known) feedback.push(entry)
    kept.save()
    return ok({ feedbackId: entry.feedbackId })
  })

  return () => kept.value.feedback
}

function check(fields: Fields, userid?: string) {
  if (fields.feedbackId !== null) text(fields, 'feedbackId')
  choice(fields, 'deviceId', ['default'])
  // For a caller without an account `userid` is undefined, and a userId that names somebody is
  // then refused.
  if (optionalText(fields, 'userId') !== userid) throw new Refusal(INVALID, 'Another userId')
  choice(fields, 'platform', ['web'])
  choice(fields, 'industry', ['common'])
  if (texts(fields, 'srcLang').length !== 1) throw new Refusal(INVALID, 'srcLang holds one code')
  if (fields.recogLangs !== null) texts(fields, 'recogLangs')
  for (const name of ['targetLang', 'srcText', 'targetText']) filledText(fields, name)
  if (![WITHDRAWN, LIKE, DISLIKE].includes(number(fields, 'feedbackStatus'))) {
    throw new Refusal(INVALID, 'feedbackStatus must be 0, 1 or 2')
  }
  for (const name of ['feedbackType', 'feedback', 'suggestion']) text(fields, name)
  for (const name of ['termExplanationResult', 'polishResult']) optionalText(fields, name)
}
