/** The headset has two words for a missing earbud; without any word, the earbud counts as there. */
export const isEarbudConnected = (state: string | undefined) =>
  state !== 'unknown' && state !== 'unknow'
