/** The headset has two words for an earbud that is missing; one of which it says nothing is there. */
export const isEarbudConnected = (state: string | undefined) =>
  state !== 'unknown' && state !== 'unknow'
