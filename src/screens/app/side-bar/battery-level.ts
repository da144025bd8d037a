/** The level of the earbud that empties first, 0 to 100; nothing when neither tells its own. */
export function headsetLevel(...batteries: unknown[]) {
  const known = batteries.filter((value): value is number => Number.isFinite(value))
  return known.length > 0 ? Math.min(...known.map(toPercent)) : undefined
}

export const toPercent = (value: number) => Math.min(Math.max(value, 0), 100)
