/** How many translated pictures may stand on the desktop at once. */
export const MAX_PINS = 10
