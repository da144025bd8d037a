/** The reply code for work that this service leaves to the real one. */
export const NOT_OFFERED = '999999'
