/** What windows may ask of an interpretation session; nothing else that came along reaches it. */
import { isRecord } from '@/common/is-record'
import {
  type AiSimulFloatingOptions,
  type AiSimulGreetingOptions,
  type AiSimulLanguageUpdate,
  type AiSimulListening,
  type AiSimulStartOptions,
  type AiSimulVoiceOption,
  DISPLAY_MODES,
  END_REASONS,
  LISTENING_MODES,
} from '../bridge/types/ai-simul'
import { DOMAIN_PROTOCOL_MAP } from './interpretation/route/protocol'

type Fields = Record<string, unknown>

export const parseEndReason = (value: unknown) =>
  END_REASONS.find(reason => reason === value) ?? 'user'

export function parseStartOptions(value: unknown): AiSimulStartOptions {
  if (!isRecord(value) || ![value.login, value.voice, value.greeting].every(isRecord))
    throw new Error('Invalid AI simul start options')
  const { login, voice, greeting } = value as Record<string, Fields>
  const domain = requiredString(value.domain, 'domain')
  if (!DOMAIN_PROTOCOL_MAP.has(domain)) throw new Error('Unsupported translation domain')
  const durationLimitMs = value.durationLimitMs as number
  if (!(Number.isFinite(durationLimitMs) && durationLimitMs > 0))
    throw new Error('durationLimitMs is invalid')
  const { roleReplicationEnabled } = voice!
  if (typeof roleReplicationEnabled !== 'boolean')
    throw new Error('voice.roleReplicationEnabled must be boolean')
  const parsedGreeting = parseGreeting(greeting)
  return {
    ...parseLanguages(value),
    domain,
    durationLimitMs,
    login: {
      uid: requiredString(login!.uid, 'login.uid'),
      session: requiredString(login!.session, 'login.session'),
    },
    listening: parseListening(value.listening),
    voice: { roleReplicationEnabled, ...parseVoices(voice!) },
    greeting: parsedGreeting,
  }
}

export function parseLanguageUpdate(value: unknown): AiSimulLanguageUpdate {
  if (!isRecord(value) || !isRecord(value.voice))
    throw new Error('Invalid AI simul language update options')
  const greeting = value.greeting === undefined ? undefined : parseGreeting(value.greeting)
  return {
    ...parseLanguages(value),
    voice: parseVoices(value.voice),
    ...(greeting && { greeting }),
  }
}

export function parseListening(value: unknown): AiSimulListening {
  if (!isRecord(value)) throw new Error('listening is required')
  const readMode = (mode: unknown) => {
    const known = LISTENING_MODES.find(one => one === mode)
    if (!known) throw new Error('Unsupported listening mode')
    return known
  }
  return { self: readMode(value.self), peer: readMode(value.peer) }
}

/** What is no display mode counts as "bilingual". */
export function parseFloatingOptions(value: unknown): AiSimulFloatingOptions {
  const { displayLanguage, displayContent } = isRecord(value) ? value : {}
  const modeOf = (mode: unknown) => DISPLAY_MODES.find(one => one === mode) ?? 'bilingual'
  return { displayLanguage: modeOf(displayLanguage), displayContent: modeOf(displayContent) }
}

export const parseCloseFloatingOptions = (value: unknown) => ({
  restoreMainWindow: isRecord(value) && value.restoreMainWindow === true,
})

function requiredString(value: unknown, field: string) {
  if (typeof value === 'string' && value.trim()) return value
  throw new Error(`${field} is required`)
}

const parseLanguages = ({ sourceLang, targetLang }: Fields) => ({
  sourceLang: requiredString(sourceLang, 'sourceLang'),
  targetLang: requiredString(targetLang, 'targetLang'),
})

const parseVoices = ({ sourceLanguage, targetLanguage }: Fields) => ({
  sourceLanguage: parseVoice(sourceLanguage, 'voice.sourceLanguage'),
  targetLanguage: parseVoice(targetLanguage, 'voice.targetLanguage'),
})

function parseVoice(value: unknown, field: string): AiSimulVoiceOption {
  if (!isRecord(value)) throw new Error(`${field} is required`)
  const { voiceName, speed } = value
  if (!Number.isFinite(speed)) throw new Error(`${field}.speed is invalid`)
  return {
    voiceName: typeof voiceName === 'string' ? voiceName.trim() : '',
    speed: speed as number,
  }
}

function parseGreeting(value: unknown): AiSimulGreetingOptions {
  if (!isRecord(value) || typeof value.enabled !== 'boolean')
    throw new Error('greeting.enabled must be boolean')
  const { enabled, text, localText } = value
  return {
    enabled,
    ...(typeof text === 'string' && { text }),
    ...(typeof localText === 'string' && { localText }),
  }
}
