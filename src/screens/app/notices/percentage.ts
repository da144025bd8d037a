/** A battery level as it is shown: a whole number from 0 to 100, or nothing when it is unknown. */
export function toPercentage(value: unknown) {
  if (typeof value !== 'number' || !Number.isFinite(value)) return
  return Math.min(Math.max(Math.round(value), 0), 100)
}
