/** Terms that an ordinary termbase holds. */
export const MAX_CONTENT_COUNT = 100

/** What the glossaries of a translator device hold where the service doesn't say. */
export const PERSONAL_DEVICE_IAT_MAX_CONTENT_COUNT = 200
export const PERSONAL_DEVICE_ITS_MAX_CONTENT_COUNT = 200

/** Megabytes; an uploaded file must be smaller. */
export const MAX_SIZE = 20

export const LONGEST_NAME = 16
