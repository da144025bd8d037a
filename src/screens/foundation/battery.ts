const isKnown = (level: unknown): level is number => Number.isFinite(level)
const toPercent = (level: number) => Math.min(Math.max(level, 0), 100)

/** A battery level as it is shown: a whole number from 0 to 100, or nothing when it is unknown. */
export const toPercentage = (level: unknown) =>
  isKnown(level) ? Math.round(toPercent(level)) : undefined

/** The level of the earbud that empties first, 0 to 100; nothing when neither tells its own. */
export function headsetLevel(...batteries: unknown[]) {
  const known = batteries.filter(isKnown)
  return known.length > 0 ? Math.min(...known.map(toPercent)) : undefined
}
