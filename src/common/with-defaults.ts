/** Stored settings with the default in place of each that is missing or of another type; unknown ones stay. */
export function withDefaults<Settings extends object>(
  defaults: Settings,
  stored: object,
): Settings {
  const values = new Map<string, unknown>(Object.entries(stored))
  const known = Object.entries(defaults).map(([name, usual]) => {
    const value = values.get(name)
    return [name, typeof value === typeof usual ? value : usual]
  })
  return { ...stored, ...Object.fromEntries(known) }
}
