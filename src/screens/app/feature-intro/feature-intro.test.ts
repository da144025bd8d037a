// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest'
import { buildEnv } from '@/common/build-env'
import {
  getFeatureIntroConfig,
  markFeatureIntroAsViewed,
  shouldShowFeatureIntro,
} from './feature-intro'

afterEach(() => localStorage.clear())

it('introduces a feature in its own version only, and once', () => {
  const current = { ...getFeatureIntroConfig(), version: buildEnv.APP_VERSION }
  expect(shouldShowFeatureIntro()).toBe(false)
  expect(shouldShowFeatureIntro({ ...current, enabled: false })).toBe(false)
  expect(shouldShowFeatureIntro(current)).toBe(true)
  markFeatureIntroAsViewed()
  expect(shouldShowFeatureIntro(current)).toBe(false)
})
