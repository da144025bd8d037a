/*
 * Splits a multipart body into text fields and files, leaving the parsing to the platform's
 * `Response`.
 */
import type { Fields } from '../fields'

export interface FormFile {
  /** The name of the form's field. */
  field: string
  name: string
  type: string
  content: Buffer
}

export interface Form {
  /** Text fields, in the order of the form. */
  texts: [name: string, value: string][]
  files: FormFile[]
}

export async function readForm(body: Buffer, contentType: string): Promise<Form | undefined> {
  const form: Form = { texts: [], files: [] }
  const headers = { 'Content-Type': contentType }
  // The content type must hold the boundary between the parts. A body that can't be parsed makes
  // `formData()` reject, which becomes undefined here and status 400 in the caller.
  const parsed = await new Response(new Uint8Array(body), { headers })
    .formData()
    .catch(() => undefined)
  if (!parsed) return undefined
  for (const [field, value] of parsed) {
    if (typeof value === 'string') {
      form.texts.push([field, value])
    } else {
      const content = Buffer.from(await value.arrayBuffer())
      form.files.push({ field, name: value.name, type: value.type, content })
    }
  }
  return form
}

/**
 * If a name comes twice, its last value wins.
 */
export const formFields = ({ texts }: Form): Fields => Object.fromEntries(texts)
