import type { Endpoints } from '../endpoints'
import { filledText, number, texts } from '../fields'
import { ok } from '../reply'
import type { RecordLibrary } from './library'

/** Deleting and favouring records of any scene. */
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
}
