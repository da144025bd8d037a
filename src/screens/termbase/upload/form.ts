/** The fields of an upload, in this order; those without a value are left out. */
export function toForm(fields: Record<string, File | string | number | undefined>) {
  const form = new FormData()
  for (const [name, value] of Object.entries(fields)) {
    if (value instanceof File) form.append(name, value)
    else if (value !== undefined) form.append(name, `${value}`)
  }
  return form
}
