/** Enough of an identifier to tell it from others in a log; nothing for an empty one. */
export const maskIdentifier = (value: string | undefined) =>
  value ? `***${value.slice(-6)}` : undefined
