import type { Endpoints } from '../endpoints'
import { filledText, number, text, texts } from '../fields'
import { ok } from '../reply'
import { extraLanguages } from './languages'

/** What clients send in without expecting more than a code, and names of languages. */
export function registerReports({ openBusiness }: Endpoints) {
  openBusiness('/business/v1/langName', ({ fields }) => {
    filledText(fields, 'product')
    return ok(extraLanguages)
  })

  openBusiness('/business/v1/createBusinessConsult', ({ fields }) => {
    for (const name of ['company', 'contactInfo']) filledText(fields, name)
    for (const name of ['industry', 'interest']) text(fields, name)
    return ok()
  })

  openBusiness('/business/v1/behavior/report', ({ fields }) => {
    for (const name of ['userId', 'bizId', 'platform', 'behavior']) filledText(fields, name)
    for (const name of ['deviceId', 'ip']) text(fields, name)
    texts(fields, 'modes')
    return ok()
  })

  openBusiness('/business/v1/webChannel/baidu/conversion', ({ fields }) => {
    number(fields, 'newType')
    text(fields, 'logIdUrl')
    return ok()
  })
}
