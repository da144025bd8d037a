/*
 * Runs submitted documents through a translation that moves forward on a clock, and makes PDF
 * previews on request. A submission writes a record into the library and sets timers for its
 * progress; the last timer does the real translation and publishes the files. Clients ask for the
 * state by record id. The status in the record steers it all: timers act only while it is pending
 * or running, and after a restart the records still in that state begin again.
 */
import type { Clock } from '../clock'
import type { Endpoints } from '../endpoints'
import { boolean, filledText, optionalText, texts } from '../fields'
import { type LibraryRecord, RecordLibrary } from '../records/library'
import { INVALID, ok, Refusal } from '../reply'
import type { Results } from './results'
import { addressOf, previewOf, type Translated, translateDocument } from './translate'
import { findDocument } from './uploads'

const SCENE = 'doc'
/** Milliseconds from one step of the work to the next. */
const STEP = 1500
/**
 * Shown after 1500, 3000 and 4500 milliseconds; finish follows at 6000.
 */
const steps = [10, 45, 80]
const isRunning = ({ content }: LibraryRecord) =>
  content.transStatus === 'pending' || content.transStatus === 'running'

/**
 * Takes off the last extension only: "plan.v2.docx" becomes "plan.v2".
 */
const nameWithout = (title: string) => title.replace(/\.[^.]*$/, '')

/** Documents on their way through the translation, and their previews. */
export function registerTranslations(
  { business, store, log }: Endpoints,
  clock: Clock,
  results: Results,
) {
  const library = RecordLibrary.of(store)
  // One flag for all owners, used up by the first finish that meets a running record.
  let failsNext = false

  // Also starts a record over, whatever state it was in, from progress 0.
  function begin(record: LibraryRecord) {
    library.update(record, { transStatus: 'pending', progress: '0' })
    for (const [place, progress] of steps.entries()) {
      clock.after(STEP * (place + 1), () => {
        // Timers are not called off. One left from an earlier submission may come when the record
        // has already ended, and must not set it back to running.
        if (isRunning(record))
          library.update(record, { transStatus: 'running', progress: `${progress}` })
      })
    }
    clock.after(STEP * (steps.length + 1), () => finish(record))
  }

  async function finish(record: LibraryRecord) {
    if (!isRunning(record)) return
    if (failsNext) {
      failsNext = false
      return library.update(record, { transStatus: 'failed' })
    }
    try {
      const { recordId, owner, content } = record
      const document = findDocument(store, owner, recordId)
      const source = store.readFile(recordId)!
      // The languages are read from the record now, not handed over at submission, so the latest
      // submission counts.
      const made = await translateDocument(document, source, content.srcLang, content.targetLang)
      // The files are published while this object is built, so the record shows success and its
      // addresses together. If publishing fails, the record ends as failed.
      library.update(record, {
        transStatus: 'success',
        progress: '100',
        ...publish(record, made),
      })
    } catch (error) {
      log(`A document was not translated: ${error}`)
      library.update(record, { transStatus: 'failed' })
    }
  }

  function publish({ recordId, content }: LibraryRecord, made: Translated[]) {
    const title = `${content.title}`
    // The address is part of the key because a PDF yields two files for one record. The function
    // convert builds the same key to find the translated file, so both must change together.
    const entries = made.map(({ address, extension, content: bytes }) => {
      const name = `${nameWithout(title)}.${extension}`
      return [address, results.publish(`${recordId}-${address}`, name, bytes)]
    })
    const urls: Record<string, string> = Object.fromEntries(entries)
    // Only a PDF can be shown without converting: its source is the upload itself, already stored
    // under the record id, and its target the translated PDF.
    if (content.fileType !== 'pdf') return urls
    return {
      ...urls,
      srcPreviewUrl: results.publish(recordId, title),
      targetPreviewUrl: urls.pdfUrl,
    }
  }

  business('/business/v1/doc/submit', ({ fields, owner }) => {
    const srcLang = filledText(fields, 'srcLang')
    const targetLang = filledText(fields, 'targetLang')
    if (srcLang === targetLang) throw new Refusal(INVALID, 'The languages must differ')
    const modelType = filledText(fields, 'modelType')
    const imgTrans = boolean(fields, 'img')
    const pdfCompare = boolean(fields, 'pdfCompare')
    // Checked only; their values go no further.
    for (const name of ['domain', 'hotwordBaseId']) optionalText(fields, name)
    for (const recordId of texts(fields, 'recordIds')) {
      const { title, fileType, filePage, fileSize } = findDocument(store, owner, recordId)
      // A record bears the id of its upload, so a document submitted again is found here and
      // translated anew instead of being added twice.
      const known = library.history(owner).find(record => record.recordId === recordId)
      const content = { srcLang, targetLang, modelType, imgTrans, pdfCompare }
      const record =
        known ??
        library.add(owner, SCENE, { title, fileType, filePage, fileSize, ...content }, { recordId })
      // Must come before begin, as the work takes the languages from the record.
      if (known) library.update(known, content)
      begin(record)
    }
    return ok([])
  })

  business('/business/v1/doc/batchStatus', ({ fields, owner }) => {
    const records = library.history(owner)
    // Ids without a record are left out of the answer rather than refused.
    const states = texts(fields, 'recordIds').flatMap(id => {
      const found = records.find(({ recordId }) => recordId === id)
      if (!found) return []
      const { transStatus: status, progress = '0', ...content } = found.content
      const { srcConvertStatus, targetConvertStatus } = content
      return [[id, { status, progress, srcConvertStatus, targetConvertStatus }]]
    })
    return ok(Object.fromEntries(states))
  })

  business('/business/v1/doc/submitConvert', ({ fields, owner }) => {
    const record = library.find(owner, filledText(fields, 'recordId'))
    // Answered at once; the previews come a step later, and clients see the outcome through
    // batchStatus.
    const begun = { srcConvertStatus: 'running', targetConvertStatus: 'running' }
    library.update(record, begun)
    clock.after(STEP, () => convert(record))
    return ok(begun)
  })

  async function convert(record: LibraryRecord) {
    const { recordId, content } = record
    const type = `${content.fileType}`
    // For a docx the target is the file under the record id followed by "-wordUrl".
    const sides = { src: recordId, target: `${recordId}-${addressOf(type)}` }
    // Each side is updated by itself, so one may succeed while the other fails. The side also
    // forms the names of the fields, such as srcConvertStatus and srcPreviewUrl.
    for (const [side, key] of Object.entries(sides)) {
      const bytes = store.readFile(key)
      const name = `${nameWithout(`${content.title}`)}.pdf`
      // A missing file and an error while converting both leave no preview, which counts as
      // failed.
      const preview = bytes && (await previewOf(bytes, type).catch(() => undefined))
      library.update(record, {
        [`${side}ConvertStatus`]: preview ? 'success' : 'failed',
        ...(preview && {
          [`${side}PreviewUrl`]: results.publish(`${recordId}-${side}-preview`, name, preview),
        }),
      })
    }
  }

  // Work that a stop of the service has interrupted.
  for (const record of library.all(SCENE)) if (isRunning(record)) begin(record)

  return {
    /** Lets the next translation end in failure. */
    failNext() {
      failsNext = true
    },
  }
}
