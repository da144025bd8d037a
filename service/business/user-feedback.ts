import { randomUUID } from 'node:crypto'
import type { Endpoints } from '../endpoints'
import { filledText, text } from '../fields'
import { INVALID, ok, Refusal } from '../reply'

const MOST_PICTURES = 9

interface UserFeedback {
  type: string
  content: string
  contact: string
  /** In their order; `file` is the name under which the store keeps the bytes. */
  pictures: { name: string; type: string; file: string }[]
}

/** Reports of users, kept with their pictures. */
export function registerUserFeedback({ openBusiness, store, log }: Endpoints) {
  const kept = store.keep('user-feedback', () => ({ reports: [] as UserFeedback[] }))

  openBusiness('/business/v1/support/webFeedback', ({ fields, files }) => {
    const report = {
      type: filledText(fields, 'type'),
      content: filledText(fields, 'content'),
      contact: text(fields, 'contact'),
    }
    if (files.length > MOST_PICTURES || files.some(file => file.field !== 'files')) {
      throw new Refusal(INVALID, `Up to ${MOST_PICTURES} pictures may come, as "files"`)
    }
    const pictures = files.map(({ name, type, content }) => {
      const file = randomUUID()
      store.writeFile(file, content)
      return { name, type, file }
    })
    kept.value.reports.push({ ...report, pictures })
    kept.save()
    log(`Feedback with ${files.length} pictures: ${report.content}`)
    return ok()
  })

  /** What users have sent in, oldest first, with the bytes of the pictures. */
  return () =>
    kept.value.reports.map(({ pictures, ...report }) => ({
      ...report,
      pictures: pictures.map(({ name, type, file }) => ({
        name,
        type,
        content: store.readFile(file),
      })),
    }))
}
