/*
 * Gives out addresses for one-time sockets on which a summary is written, and serves the stored
 * summary afterwards, for display or as a docx. A client asks for an address first and then opens
 * the socket under it; the address leads back to the user who asked. The socket puts the summary
 * into the record, where the later requests find it by record and summary id. A script set through
 * the returned object replaces one summary and is dropped on a reset.
 */
import { randomUUID } from 'node:crypto'
import type { BusinessCall } from '../business/call'
import { makeDocx } from '../documents/office'
import { Results } from '../documents/results'
import type { Endpoints } from '../endpoints'
import { choice, filledText } from '../fields'
import { RecordLibrary } from '../records/library'
import { GONE, ok, Refusal } from '../reply'
import { revisionsOf, type SummaryFrame, serveSummary } from './socket'

const PATH = '/ai-summary'

/** Summaries of interpretations with the earbuds: written on request, kept with their record. */
export function summaries(endpoints: Endpoints) {
  const library = RecordLibrary.of(endpoints.store)
  /** Who may use an address that was given out. */
  const owners = new Map<string, string>()
  let script: readonly (SummaryFrame | string)[] | undefined
  endpoints.onReset(() => {
    script = undefined
  })

  endpoints.business('/business/v1/ai-summary/ws-link', ({ owner }) => {
    const wsPath = `${PATH}/${randomUUID()}`
    owners.set(wsPath, owner)
    return ok({ wsPath })
  })

  endpoints.socket(`${PATH}/*`, (socket, { path }) => {
    const owner = owners.get(path)
    // Taken out at the first connection, so a second one under the same address is closed with
    // 1008, the code for a policy violation.
    owners.delete(path)
    if (!owner) return socket.close(1008)
    // Handed over as a function, so that the script is taken only when a request has passed its
    // checks. Taking it clears it.
    serveSummary(socket, library, owner, () => {
      const taken = script
      script = undefined
      return taken
    })
  })

  function find({ fields, owner }: BusinessCall) {
    const record = library.find(owner, filledText(fields, 'recordId'))
    const summary = record.content.summary as { result: string; target: string } | undefined
    // Each new summary gets a new id, so an id from before a revision no longer matches.
    if (!summary || record.content.summaryId !== filledText(fields, 'summaryId')) {
      throw new Refusal(GONE, 'The summary is gone')
    }
    return { record, ...summary }
  }

  endpoints.business('/business/v1/queryAiSummary', call => {
    const { record, result, target } = find(call)
    const { summaryId } = record.content
    const recordBenefitUsed = revisionsOf(record)
    return ok({ status: 'SUCCESS', result, target, summaryId, recordBenefitUsed })
  })

  endpoints.business('/business/v1/exportAiSummary', call => {
    choice(call.fields, 'fileType', ['docx'])
    const { record, result } = find(call)
    // Takes the Markdown marks away: "## Overview" becomes "Overview", "- a" becomes "a", and
    // asterisks go wherever they stand.
    const lines = result.split('\n').map(line => line.replace(/^(#+|-|>) |[*]/g, ''))
    const key = `${record.recordId}-summary`
    return ok({ link: Results.of(endpoints).publish(key, 'summary.docx', makeDocx(lines)) })
  })

  return {
    /** What the next request for a summary is answered with, in place of a real one. */
    answer(frames: readonly (SummaryFrame | string)[]) {
      script = frames
    },
  }
}
