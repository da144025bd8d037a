import { randomUUID } from 'node:crypto'
import type { Endpoints } from '../endpoints'
import { choice, filledText, optionalText } from '../fields'
import { EXHAUSTED, GONE, INVALID, ok, Refusal } from '../reply'
import { frameworkOf, type RetryReason, retryReasons } from './framework'

const PATH = '/interview/v1'
const MOST_RETRIES = 3
const LONGEST_TEXT = 1000
const sensitiveWords = ['state secret', 'launch code', '国家机密', '发射密码']

interface Context {
  owner: string
  rawText: string
  readyAt: number
  reason?: RetryReason
  /** Shared by all versions of one text. */
  retries: { left: number }
}

/** What the user prepares for an interview: a text, the framework made of it, and what was confirmed. */
export function sessionContexts({ business, onReset }: Endpoints) {
  const contexts = new Map<string, Context>()
  const profiles = new Map<string, { owner: string; text: string }>()
  let parsing = 2500
  onReset(() => {
    contexts.clear()
    profiles.clear()
    parsing = 2500
  })

  function begin(context: Omit<Context, 'readyAt'>) {
    const contentId = randomUUID()
    contexts.set(contentId, { ...context, readyAt: Date.now() + parsing })
    return contentId
  }

  function find(owner: string, contentId: string) {
    const context = contexts.get(contentId)
    if (context?.owner !== owner) throw new Refusal(GONE, 'The context is gone')
    return context
  }

  business(`${PATH}/sensitive-word/check`, ({ fields }) => {
    const text = filledText(fields, 'text').toLowerCase()
    const allMatches = sensitiveWords.filter(word => text.includes(word))
    return ok({ passed: allMatches.length === 0, allMatches })
  })

  business(`${PATH}/session-context/create`, ({ fields, owner }) => {
    const rawText = filledText(fields, 'rawText')
    if (rawText.length > LONGEST_TEXT) throw new Refusal(INVALID, 'The text is too long')
    return ok({ contentId: begin({ owner, rawText, retries: { left: MOST_RETRIES } }) })
  })

  business(`${PATH}/session-context/query`, ({ fields, owner }) => {
    const { rawText, reason, readyAt } = find(owner, filledText(fields, 'contentId'))
    if (Date.now() < readyAt) return ok({ status: 'PARSING', draftText: '', parseError: '' })
    return ok({ status: 'PARSED', draftText: frameworkOf(rawText, reason), parseError: '' })
  })

  business(`${PATH}/session-context/retry`, ({ fields, owner }) => {
    const context = find(owner, filledText(fields, 'contentId'))
    const reason = choice(fields, 'reason', retryReasons)
    if (context.retries.left <= 0) throw new Refusal(EXHAUSTED, 'Nothing is left for this text')
    context.retries.left -= 1
    const contentId = begin({ ...context, reason })
    return ok({ contentId, remainingRetries: context.retries.left })
  })

  business(`${PATH}/session-context/confirm`, ({ fields, owner }) => {
    const contentId = optionalText(fields, 'contentId')
    if (contentId) find(owner, contentId)
    const profileId = randomUUID()
    profiles.set(profileId, { owner, text: filledText(fields, 'confirmedText') })
    return ok({ profileId })
  })

  return {
    /** What was confirmed under this id; empty for a session without preparation. */
    confirmed(owner: string, profileId: string) {
      if (!profileId) return ''
      const profile = profiles.get(profileId)
      if (profile?.owner !== owner) throw new Refusal(GONE, 'The profile is gone')
      return profile.text
    },
    parseTime(milliseconds: number) {
      parsing = milliseconds
    },
  }
}
