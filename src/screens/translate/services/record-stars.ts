import { createQueue } from '@/common/queue'
import { SUCCESS } from '@/common/speech-cloud-frame'
import type { TextTranRecord } from '@/shell/bridge/contract'
import { batchDeleteFavorRecord, createFavorRecord } from '../../foundation/api/records'
import { holdLogin } from '../../foundation/belongings'
import { showRequestFailure } from '../../foundation/failure'
import type { ApiReply } from '../../foundation/request'

interface RecordAccess {
  find: (recordId: string) => TextTranRecord | undefined
  patch: (recordId: string, change: Partial<TextTranRecord>) => void
  /** The id that the service knows a record by, or nothing when it could not be uploaded. */
  cloudIdOf: (recordId: string) => Promise<string | undefined>
}

/** The stars of the records: each shows at once, whatever its request and the list are waiting for. */
export function createStars({ find, patch, cloudIdOf }: RecordAccess) {
  /** Stars whose request is still on its way. */
  const pending = new Map<string, boolean>()
  const inTurn = createQueue()

  /** Answers what the service said, or nothing when it has not been asked. */
  function change(
    recordId: string,
    favor: boolean,
    send: (recordId: string) => Promise<ApiReply>,
  ): Promise<ApiReply | undefined> {
    const isSameLogin = holdLogin()
    pending.set(recordId, favor)
    patch(recordId, { favor })
    return inTurn(async () => {
      const id = (await cloudIdOf(recordId)) ?? ''
      pending.set(id, favor)
      let reply: ApiReply | undefined
      try {
        if (id && isSameLogin()) reply = await send(id)
      } catch (error) {
        if (isSameLogin()) showRequestFailure(error)
      }
      for (const own of [recordId, id]) if (pending.get(own) === favor) pending.delete(own)
      if (!isSameLogin()) return undefined
      // The other way round it may have failed before this.
      if (reply?.code !== SUCCESS) patch(id || recordId, { favor: !!find(id)?.favorId })
      return reply
    })
  }

  return {
    favour: (recordId: string) =>
      change(recordId, true, async id => {
        const reply = await createFavorRecord('web', { recordId: id })
        if (reply.code === SUCCESS) patch(id, { favorId: reply.data?.favorId ?? '' })
        return reply
      }),

    unfavour: (recordId: string) =>
      change(recordId, false, async id => {
        const reply = await batchDeleteFavorRecord({ favorIds: [find(id)?.favorId ?? ''] })
        if (reply.code === SUCCESS) patch(id, { favorId: '' })
        return reply
      }),

    /** A list from the service with the stars as they will be. */
    applyTo: (records: TextTranRecord[]) =>
      records.map(record => {
        const favor = pending.get(record.recordId)
        return favor === undefined ? record : { ...record, favor }
      }),
  }
}
