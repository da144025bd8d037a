import type { Endpoints } from '../endpoints'
import { choice, type Fields, filledText, isRecord, list, record, text, texts } from '../fields'
import { speechCloudClient } from '../keys'
import { INVALID, ok, Refusal } from '../reply'
import type { RecordContent, RecordLibrary } from './library'

const SCENE = 'text'
/** How often the explanation and the polish of a record may be made again. */
const BENEFITS = { termExplanation: 3, aiPolish: 3 }
const MOST_AT_ONCE = 15

/** Text translations, as their clients store them. */
export function registerTextRecords({ business }: Endpoints, library: RecordLibrary) {
  business('/business/v1/webCreateTextRecord', ({ fields, owner }) => {
    checkClient(fields)
    const { recordId } = library.add(owner, SCENE, newContent(fields))
    return ok({ recordId })
  })

  business('/business/v1/webUpdateTextRecord', ({ fields, owner }) => {
    const found = library.find(owner, filledText(fields, 'recordId'))
    const content = readContent(fields)
    // An explanation belongs to the text that it explains.
    const isSameText = content.srcText === found.content.srcText
    library.update(found, { ...content, ...(!isSameText && { termExplanation: undefined }) })
    return ok({ recordId: found.recordId })
  })

  business('/business/v1/webBatchCreateTextRecord', ({ fields, owner }) => {
    checkClient(fields)
    const records = list(fields, 'records')
    if (records.length === 0 || records.length > MOST_AT_ONCE) {
      throw new Refusal(INVALID, `1 to ${MOST_AT_ONCE} records may come at once`)
    }
    const contents = records.map(one => newContent(isRecord(one) ? one : {}))
    const now = Date.now()
    const recordIds = contents.map((content, place) => {
      // They come with the newest first and stay in this order.
      return library.add(owner, SCENE, content, { createTime: now - place }).recordId
    })
    return ok({ recordIds })
  })
}

function checkClient(fields: Fields) {
  choice(fields, 'bizId', [speechCloudClient.bizid])
  choice(record(fields, 'endpoint'), 'platform', ['Web'])
}

const newContent = (fields: Fields): RecordContent => ({
  ...readContent(fields),
  recordBenefitRemain: { ...BENEFITS },
})

function readContent(fields: Fields): RecordContent {
  const [srcLang, ...others] = texts(fields, 'srcLang')
  if (!srcLang || others.length > 0) throw new Refusal(INVALID, 'srcLang must hold one language')
  return {
    srcLang,
    recogLangs: fields.recogLangs === null ? null : texts(fields, 'recogLangs'),
    targetLang: filledText(fields, 'targetLang'),
    srcText: filledText(fields, 'srcText'),
    targetText: text(fields, 'targetText'),
  }
}
