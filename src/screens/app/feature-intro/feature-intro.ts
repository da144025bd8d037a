import { defineStore } from 'pinia'
import { ref } from 'vue'
import { buildEnv } from '@/common/build-env'
import { store } from '../../foundation/storage'
import { aiInterpretation } from '../../foundation/widgets/pictures'

export interface FeatureIntro {
  /** The application's version that it introduces; every other version shows nothing. */
  version: string
  enabled: boolean
  media: { type: 'image' | 'video'; src: string }
  title: string
  description: string
  buttonText: string
  /** The page of the feature. */
  redirectPath?: string
}

const featureIntroConfig: FeatureIntro = {
  version: '1.0.9',
  enabled: true,
  media: { type: 'image', src: aiInterpretation },
  title: 'AI同传功能上线',
  description: '连接Vessla Buds，覆盖主流线上会议，支持多语种实时双向翻译，跨语言沟通更高效。',
  buttonText: '立即体验',
  redirectPath: '/ai-simultaneous-interpretation',
}

const VIEWED_KEY = 'feature-intro-viewed-version'

/** Long enough for the window to have settled. */
const DELAY = 1000

export const getFeatureIntroConfig = () => featureIntroConfig

export function shouldShowFeatureIntro({ enabled, version } = getFeatureIntroConfig()) {
  try {
    const { APP_VERSION } = buildEnv
    return enabled && version === APP_VERSION && localStorage.getItem(VIEWED_KEY) !== APP_VERSION
  } catch (error) {
    console.error('[FeatureIntro] shouldShowFeatureIntro error:', error)
    return false
  }
}

export function markFeatureIntroAsViewed() {
  const { APP_VERSION } = buildEnv
  if (store(VIEWED_KEY, APP_VERSION))
    console.log('[FeatureIntro] Marked version as viewed:', APP_VERSION)
  else console.error('[FeatureIntro] Failed to mark as viewed:', APP_VERSION)
}

/** Introduces a new feature, once after the update that brought it. */
export const useFeatureIntroDialog = defineStore('featureIntro', () => {
  const visible = ref(false)
  const open = () => {
    visible.value = true
  }
  const close = () => {
    visible.value = false
  }
  const openSoonWhenDue = () =>
    setTimeout(() => {
      if (shouldShowFeatureIntro()) open()
    }, DELAY)

  return { visible, open, close, openSoonWhenDue }
})
