/** What the overlays remember from one capture to the next. */
import { withDefaults } from '@/common/with-defaults'
import type { ScreenshotConfig } from '../bridge/contract'
import { JsonFile } from '../json-file'

const DEFAULT_CONFIG: ScreenshotConfig = {
  sourceLang: 'lang-Auto',
  targetLang: 'cmn-Hans-CN',
  copyFormat: 'translated',
  enableWindowDetect: true,
  enableChildWindowDetect: true,
}

/** Earlier versions kept short codes. */
const LANG_MIGRATION_MAP = new Map([
  ['auto', 'lang-Auto'],
  ['zh', 'cmn-Hans-CN'],
  ['en', 'en-US'],
  ['ja', 'ja-JP'],
  ['ko', 'ko-KR'],
])

const migrateLangCode = (code: string) => LANG_MIGRATION_MAP.get(code) ?? code

const file = new JsonFile<Partial<ScreenshotConfig>>(
  'screenshot-translate-config.json',
  stored => stored,
)

/** Fields that this version doesn't know are kept. */
export async function readScreenshotConfig(): Promise<ScreenshotConfig> {
  const stored = file.read()
  const merged = withDefaults(DEFAULT_CONFIG, stored)
  const config = {
    ...merged,
    sourceLang: migrateLangCode(merged.sourceLang),
    targetLang: migrateLangCode(merged.targetLang),
  }
  const isCurrent =
    config.sourceLang === stored.sourceLang && config.targetLang === stored.targetLang
  if (isCurrent || Object.keys(stored).length === 0) return config

  console.log('[screenshot] config migrated to BCP-47 format:', {
    old: { sourceLang: stored.sourceLang, targetLang: stored.targetLang },
    new: { sourceLang: config.sourceLang, targetLang: config.targetLang },
  })
  await saveScreenshotConfig(config)
  return config
}

/** Answers whether the file now holds the record. */
export async function saveScreenshotConfig(config: ScreenshotConfig) {
  try {
    await file.write(config)
    return true
  } catch (error) {
    console.error('[screenshot] save config failed:', error)
    return false
  }
}
