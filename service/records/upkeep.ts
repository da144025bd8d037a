import type { BusinessCall } from '../business/call'
import type { Endpoints } from '../endpoints'
import { choice, filledText, number, texts } from '../fields'
import { ok } from '../reply'
import { found, type RecordLibrary } from './library'

const exportTypes = [
  'export_source_audio_type',
  'export_bilingual_text_type',
  'export_call_bilingual_text_type',
] as const

/** Deleting, favouring and exporting records of any scene. */
export function registerUpkeep({ business }: Endpoints, library: RecordLibrary) {
  for (const name of ['deleteRecordById', 'deleteFyjRecordById']) {
    business(`/business/v1/${name}`, ({ fields, owner }) => {
      library.delete(owner, texts(fields, 'recordIds'))
      return ok()
    })
  }

  for (const name of ['createFavorRecord', 'createFyjFavorRecord']) {
    business(`/business/v1/${name}`, ({ fields, owner }) => {
      const record = library.find(owner, filledText(fields, 'recordId'))
      if (fields.type !== 'PART') return ok({ favorId: library.favour(record) })
      return ok({ favorId: library.favourSentence(record, number(fields, 'itemId')) })
    })
  }

  business('/business/v1/batchDeleteFavorRecord', ({ fields, owner }) => {
    library.unfavour(owner, texts(fields, 'favorIds'))
    return ok()
  })

  // A reply without a link says that there is nothing to export, which is so for all records here.
  const nothing = ({ fields }: BusinessCall) => {
    choice(fields, 'type', exportTypes)
    return ok({})
  }
  business('/business/v1/exportSimulRecordText', call => {
    library.find(call.owner, filledText(call.fields, 'recordId'))
    return nothing(call)
  })
  business('/business/v1/exportFavorRecordText', call => {
    const favorId = filledText(call.fields, 'favorId')
    found(library.favourites(call.owner).find(record => record.favorId === favorId))
    return nothing(call)
  })
}
