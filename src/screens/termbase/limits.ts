import { buildEnv } from '@/common/build-env'

export const MAX_CONTENT_COUNT = Number(buildEnv.MAX_CONTENT_COUNT)
export const PERSONAL_DEVICE_IAT_MAX_CONTENT_COUNT = Number(
  buildEnv.PERSONAL_DEVICE_IAT_MAX_CONTENT_COUNT,
)
export const PERSONAL_DEVICE_ITS_MAX_CONTENT_COUNT = Number(
  buildEnv.PERSONAL_DEVICE_ITS_MAX_CONTENT_COUNT,
)
export const MAX_SIZE = Number(buildEnv.MAX_SIZE)

export const LONGEST_NAME = 16
