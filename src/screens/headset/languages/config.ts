/*
 * Loads the language configuration, either the one packaged with the app or one downloaded through
 * the bridge. Both arrive as zipped JSON and go through `readConfig`, which unpacks, parses and
 * checks them, so a malformed file raises an error before it can replace a working configuration.
 */
import packagedLanguages from '@/assets/languages/ai-simul-lang.json?url&no-inline'
import { isRecord } from '@/common/is-record'
import { desktopBridge } from '../../foundation/bridge'
import { readZippedJson } from '../../foundation/zipped-json'

interface LanguageRelation {
  /** The language on the other side of the pair. */
  targetLangCode: string
}

export interface AiSimulLanguage {
  langCode: string
  langNameCN: string
  langNameEn: string
  /** Under which heading the Chinese interface lists it. */
  sortCN: string
  /** The same for the English one. */
  enSort: string
  ttsConfig?: { speakers?: { voiceName: string }[]; speed?: number }
}

/** The languages that can be interpreted with the earbuds, as the service publishes them. */
export interface AiSimulLangConfig {
  defaultPath: string
  version: string
  langList: AiSimulLanguage[]
  hosts: object
  srcToTargetMap: Record<string, LanguageRelation[]>
  /**
   * Here `targetLangCode` names a source language: the field holds the partner of the key,
   * whichever way the map runs.
   */
  targetToSrcMap: Record<string, LanguageRelation[]>
}

export async function loadPackagedConfig() {
  const response = await fetch(packagedLanguages)
  // `fetch` resolves for HTTP errors too, so the status has to be tested before the body is read
  // as a ZIP.
  if (!response.ok) throw new Error(`AI simul language config download failed: ${response.status}`)
  return readConfig(new Uint8Array(await response.arrayBuffer()))
}

export async function loadOnlineConfig(address: string) {
  const simul = desktopBridge?.aiSimultaneousInterpretation
  if (!simul) throw new Error('AI simul language config download is unavailable')
  return readConfig(await simul.downloadLanguageConfig(address))
}

export function readConfig(zip: Uint8Array): AiSimulLangConfig {
  const json = readZippedJson(zip)
  if (json === undefined) throw new Error('AI simul language config JSON was not found in ZIP')
  const config: unknown = JSON.parse(json)
  if (!isAiSimulLangConfig(config)) {
    throw new Error('AI simul language config has an invalid structure')
  }
  return config
}

/**
 * Looks only at whether each entry is a list; what the lists hold is not checked.
 */
const isRelations = (value: unknown) =>
  isRecord(value) && Object.values(value).every(relations => Array.isArray(relations))

/**
 * Of a language only `langCode` is checked, so names and headings may be absent at run time
 * although the type declares them as strings. Code that shows them needs a fallback.
 */
function isAiSimulLangConfig(value: unknown): value is AiSimulLangConfig {
  return (
    isRecord(value) &&
    typeof value.defaultPath === 'string' &&
    typeof value.version === 'string' &&
    Array.isArray(value.langList) &&
    value.langList.every(language => typeof language?.langCode === 'string') &&
    isRecord(value.hosts) &&
    isRelations(value.srcToTargetMap) &&
    isRelations(value.targetToSrcMap)
  )
}
