/*
 * Registers two download endpoints that differ only in how the record is looked up: by recordId in
 * the history, or by favorId among the favourites. Both hand the record to one shared function,
 * which completes it first and then replies with a link to its audio or to a newly made document.
 */
import type { BusinessCall } from '../business/call'
import { makeDocx } from '../documents/office'
import { Results } from '../documents/results'
import type { Endpoints } from '../endpoints'
import { choice, filledText } from '../fields'
import { ok } from '../reply'
import { found, type LibraryRecord, type RecordLibrary } from './library'
import { captionsOf } from './transcript'

const exportTypes = [
  'export_source_audio_type',
  'export_bilingual_text_type',
  'export_call_bilingual_text_type',
] as const

/** The recording and the bilingual document of an interpretation; a reply without a link has neither. */
export function registerExports(
  endpoints: Endpoints,
  library: RecordLibrary,
  complete: (record: LibraryRecord) => Promise<void>,
) {
  async function answer({ fields }: BusinessCall, record: LibraryRecord) {
    const type = choice(fields, 'type', exportTypes)
    // Completion has to come before the content is read, since it can fill in `sourceAudioUrl` and
    // the captions.
    await complete(record)
    const { recordId, content } = record
    if (type === 'export_source_audio_type') return ok({ downloadLink: content.sourceAudioUrl })
    // Each caption gives three lines, source, translation and a blank one, so two captions make
    // six lines.
    const lines = captionsOf(record).flatMap(({ srcText, targetText }) => [srcText, targetText, ''])
    if (lines.length === 0) return ok({})
    const document = makeDocx([content.title ?? '', '', ...lines])
    const name = `${recordId}.docx`
    return ok({
      downloadLink: Results.of(endpoints).publish(`${recordId}-text`, name, document),
    })
  }

  endpoints.business('/business/v1/exportSimulRecordText', call =>
    answer(call, library.find(call.owner, filledText(call.fields, 'recordId'))),
  )
  endpoints.business('/business/v1/exportFavorRecordText', call => {
    const favorId = filledText(call.fields, 'favorId')
    const favourites = library.favourites(call.owner)
    return answer(call, found(favourites.find(record => record.favorId === favorId)))
  })
}
