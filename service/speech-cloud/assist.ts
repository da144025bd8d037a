/*
 * Answers requests to explain the terms of a translation or to reword it, streaming the result in
 * short frames. `readRequest` checks the form, the login and the parameters before `answer` runs;
 * `answer` then finds the owner's record, settles what is left for the action, works out the text
 * and yields it piece by piece. The record is written after the pieces and before the closing
 * frame, which tells the remaining count.
 */
import { randomUUID } from 'node:crypto'
import type { Accounts } from '../accounts/accounts'
import { chineseDictionary } from '../dictionary/cedict'
import { languageOf } from '../dictionary/languages'
import { segmentWords } from '../dictionary/segment'
import { isWord, tokenise } from '../dictionary/tokens'
import { choice, type Fields, filledText, optionalText, record, text, texts } from '../fields'
import { speechCloudClient } from '../keys'
import { piecesOf } from '../pieces'
import { type LibraryRecord, RecordLibrary } from '../records/library'
import { EXHAUSTED, INVALID, Refusal } from '../reply'
import { type Envelope, LOGON_FAILED, matching, NOT_SIGNED_IN, traceId, uuid } from './envelope'
import { type Platform, serveRequests } from './requests'
import { styled } from './styles'

const EMPTY_TEXT = '001021'

const actions = ['term', 'polish'] as const
const polishStyles = ['academic', 'formal', 'concise', 'colloquial'] as const
/**
 * A tag is accepted only with its own action: "style_mismatch" passes for polish and is refused
 * for term.
 */
const feedbackTags = {
  term: ['too_complex', 'not_understood', 'content_error', 'format_error'],
  polish: ['style_mismatch', 'content_error', 'format_error'],
}
/** Where a record counts what is left of each action. */
const benefits = { term: 'termExplanation', polish: 'aiPolish' } as const

/** Milliseconds. */
const THINKING = 500
const PAUSE = 40
/** Characters in a frame. */
const PIECE = 12
const MOST_TERMS = 8

/** Explains the terms of a translation or puts it into another wording, as far as a dictionary can. */
export function registerAssist(speechCloud: Platform) {
  const { accounts, store } = speechCloud.endpoints
  const library = RecordLibrary.of(store)

  serveRequests(speechCloud, 'aiAssist', {
    type: 'explanation',
    success: 'success',
    framed: true,
    read: fields => readRequest(fields, accounts),
    async *answer({ base, param }, steer) {
      const action = choice(param, 'action', actions)
      const enterpriseId = optionalText(base, 'enterpriseId')
      const owner = enterpriseId ? `enterprise-${enterpriseId}` : `user-${text(base, 'uid')}`
      const found = library.find(owner, filledText(param, 'recordId'))
      // Throws before the first frame when nothing is left, so an exhausted record gets a refusal
      // and no partial answer.
      const remaining = remainingAfter(found, action)
      const result = steer.text ?? (await (action === 'term' ? explain : polish)(param))
      const explanationId = randomUUID()

      yield { header: { t: 'ctr', explanationId }, pause: THINKING }
      for (const content of piecesOf(result, PIECE)) {
        yield { header: { content, explanationId }, pause: PAUSE }
      }
      // The sender stops this generator at a yield once it finds the connection closed, so an
      // answer cut short by then leaves the record unchanged. Spreading the old counts keeps the
      // number of the other action.
      library.update(found, {
        ...(action === 'term' && {
          termExplanation: JSON.stringify({ markdown: result, explanationId }),
        }),
        recordBenefitRemain: { ...countsOf(found), [benefits[action]]: remaining },
        generated: { ...Object(found.content.generated), [action]: true },
      })
      yield { header: { explanationId, remainingRegenerationCount: remaining }, pause: PAUSE }
    },
  })
}

/**
 * `Object` turns a missing value into an empty object, so lookups and spreads work on a record
 * without counts.
 */
const countsOf = (found: LibraryRecord) =>
  Object(found.content.recordBenefitRemain) as Record<string, number>

/** The first result of a record is free; each further one takes from what is left. */
function remainingAfter(found: LibraryRecord, action: 'term' | 'polish') {
  // With 2 left, the first request returns 2, the next ones 1 and 0, and the fourth is refused. A
  // record without a count starts at 0: its first result is still served, its second is not.
  const left = countsOf(found)[benefits[action]] ?? 0
  if (!Object(found.content.generated)[action]) return left
  if (left <= 0) throw new Refusal(EXHAUSTED, 'Nothing is left for this record')
  return left - 1
}

/**
 * Returning an envelope makes `serveRequests` skip its usual envelope and login checks, so the
 * session has to be verified here. `t` is empty because the texts travel in `param`.
 */
function readRequest(fields: Fields, accounts: Accounts): Envelope {
  const cid = matching(fields, 'cid', uuid)
  choice(fields, 'type', ['init'])
  // Presence alone is refused, even with false or an empty string as the value.
  for (const name of ['l', 't']) {
    if (name in fields) throw new Refusal(INVALID, `${name} does not belong here`)
  }
  const c = record(fields, 'c')
  const base = record(c, 'base')
  for (const [name, value] of Object.entries(speechCloudClient)) choice(base, name, [value])
  choice(base, 'version', ['1644'])
  choice(base, 'df', ['web'])
  const login = record(base, 'logooninfo')
  matching(login, 'traceid', traceId)
  const session = text(login, 'session')
  if (!session) throw new Refusal(NOT_SIGNED_IN, 'Only signed-in users are served')
  const account = accounts.bySession(session, text(base, 'uid'))
  if (!account) throw new Refusal(LOGON_FAILED, 'The session is not valid')
  // `answer` derives the owner of the records from this id, so it must be the account's own; an
  // account without an enterprise may not name one.
  const enterpriseId = optionalText(base, 'enterpriseId')
  if (enterpriseId && accounts.enterpriseOf(account)?.enterpriseId !== enterpriseId) {
    throw new Refusal(INVALID, 'The enterprise is another one')
  }
  return { cid, t: '', base, param: readParam(record(c, 'param')) }
}

/**
 * Hands back the same fields once they pass, and `answer` reads them again. `recordId` is checked
 * only there.
 */
function readParam(param: Fields) {
  const action = choice(param, 'action', actions)
  if (!text(param, 'sourceText') || !text(param, 'targetText')) {
    throw new Refusal(EMPTY_TEXT, 'Both texts are needed')
  }
  for (const name of ['sourceLang', 'targetLang']) filledText(param, name)
  for (const tag of texts(param, 'feedbackTags')) {
    if (!feedbackTags[action].includes(tag)) throw new Refusal(INVALID, `"${tag}" is no reason`)
  }
  if (action === 'polish') choice(param, 'style', polishStyles)
  return param
}

const polish = (param: Fields) => styled(text(param, 'targetText'), text(param, 'style'))

/** The rarer words of the source with what the dictionary says of them; empty when it knows none. */
async function explain(param: Fields) {
  const source = text(param, 'sourceText')
  const isChinese = languageOf(text(param, 'sourceLang')) === 'zh'
  const dictionary = await chineseDictionary()
  const meanings = new Map<string, string>()
  for (const { text: word } of tokenise(source).filter(isWord)) {
    const parts = isChinese
      ? segmentWords(word, part => !!dictionary.english(part), dictionary.rarity)
      : [word.toLowerCase()]
    for (const part of parts) {
      const meaning = isChinese ? dictionary.english(part) : dictionary.chinese(part)
      // Drops single Chinese characters and words of up to three letters: "the" goes, "term"
      // stays. As map keys, repeated words give one entry, at the place where they first occurred.
      if (meaning && part.length > (isChinese ? 1 : 3)) meanings.set(part, meaning)
    }
  }
  if (meanings.size === 0) return ''
  // The map keeps insertion order, so these are the first eight terms in the order of the source,
  // not the eight rarest.
  const list = [...meanings]
    .slice(0, MOST_TERMS)
    .map(([term, meaning]) => `- **${term}**: ${meaning}`)
  const isForChinese = languageOf(text(param, 'targetLang')) === 'zh'
  const note = isForChinese
    ? '释义来自开放词典，逐词给出。'
    : 'Word for word, from an open dictionary.'
  return `${list.join('\n')}\n\n*${note}*`
}
