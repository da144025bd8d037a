import { Clock } from '../clock'
import type { Endpoints } from '../endpoints'
import { registerDevices, type TranslatorDevice } from './devices'
import { registerExports } from './exports'
import { registerFeedback } from './feedback'
import { type RecordContent, RecordLibrary } from './library'
import { registerLists } from './lists'
import { registerPhotos } from './photos'
import { createSampleDetails } from './sample-details'
import { registerSampleDevices } from './sample-devices'
import { sampleRecords } from './samples'
import { registerSettings } from './settings'
import { registerTextRecords } from './text-records'
import { registerUpkeep } from './upkeep'

/** Records, favourites, ratings and settings of users. */
export function records(service: Endpoints) {
  const library = RecordLibrary.of(service.store)
  registerTextRecords(service, library)
  const clock = new Clock()
  const complete = createSampleDetails(service, library, clock)
  registerLists(service, library, complete)
  registerExports(service, library, complete)
  registerUpkeep(service, library)
  registerSettings(service)
  const feedback = registerFeedback(service)
  const devices = registerDevices(service)
  const sampleDevices = registerSampleDevices(service)
  const photoAddress = registerPhotos(service)
  const ownerOf = (userid: string) => `user-${userid}`

  return {
    /** Gives a user a record, of text translation unless `scene` says otherwise; returns its id. */
    add: (userid: string, content: RecordContent, scene = 'text') =>
      library.add(ownerOf(userid), scene, content).recordId,
    /** Gives a user devices, and records of every kind; does nothing for one who has had them. */
    addSamples(userid: string) {
      const owner = ownerOf(userid)
      if (devices.hasKnown(owner)) return
      devices.bind(owner, sampleDevices)
      const samples = sampleRecords(owner, sampleDevices, photoAddress)
      library.addAll(samples)
      // These can be translated anew from the list, which takes their files.
      for (const record of samples)
        if (record.content.transStatus === 'failed') void complete(record)
    },
    /** Binds other translator devices to a user than before. */
    bindDevices: (userid: string, bound: TranslatorDevice[]) =>
      devices.bind(ownerOf(userid), bound),
    /** A user's history, the latest first. */
    history: (userid: string) => library.history(ownerOf(userid)),
    /** Changes a record behind the client's back, as the service's own work does. */
    change: (userid: string, recordId: string, content: Partial<RecordContent>) =>
      library.complete(library.find(ownerOf(userid), recordId), content),
    /** Lets time pass for recordings that are being put together. */
    pass: (time: number) => clock.pass(time),
    /** Deletes a record behind the client's back. */
    delete: (userid: string, recordId: string) => library.delete(ownerOf(userid), [recordId]),
    /** All ratings that were sent in, as they stand now. */
    feedback,
  }
}
