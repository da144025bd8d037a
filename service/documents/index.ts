import { documentLanguages } from '../business/languages'
import { Clock } from '../clock'
import type { Endpoints } from '../endpoints'
import { ok } from '../reply'
import { registerPdfTools } from './pdf-tools'
import { Results } from './results'
import { registerTranslations } from './translations'
import { registerUploads } from './uploads'

/** Translates documents and works on PDFs, for real as far as open libraries go. */
export function documents(endpoints: Endpoints) {
  const clock = new Clock()
  const results = Results.of(endpoints)
  endpoints.openBusiness('/business/v1/doc/langs', () => ok(documentLanguages))
  registerUploads(endpoints)
  registerPdfTools(endpoints, clock, results)
  return {
    ...registerTranslations(endpoints, clock, results),
    /** Lets time pass for everything that is being worked on. */
    pass: (time: number) => clock.pass(time),
  }
}
