import type { Sentence } from '../../native/stand-ins/recording'
import type { Endpoints } from '../endpoints'
import type { Fields } from '../fields'
import { GONE, Refusal } from '../reply'
import { rememberLogins } from '../speech-cloud/shell-client'
import { Connection } from './connection'
import { ConversationRecord, SideRecord } from './conversation-record'

const PATH = '/earphoneisttrans/trans'

type Side = 'local' | 'remote'

/** Interprets between the two who share a headset: each side has a socket and a record of its own. */
export function conversations(endpoints: Endpoints) {
  const records = new Map<string, SideRecord>()
  const conversations = new Map<string, ConversationRecord>()
  const connections = new Set<Connection>()
  const refusals: string[] = []
  let script: readonly Sentence[] | undefined
  endpoints.onReset(() => {
    records.clear()
    conversations.clear()
    refusals.length = 0
    script = undefined
  })

  endpoints.socket(PATH, socket => {
    const connection = new Connection(socket, {
      logins: rememberLogins(endpoints.accounts),
      open({ userid, recordId, twinRecordId, title, isOtherParty }) {
        const known = records.get(recordId)
        if (known && known.conversation.owner === userid && !known.isComplete) return known
        if (recordId) throw new Refusal(GONE, 'The record is gone or complete')
        const key = `${userid} ${twinRecordId}`
        const conversation =
          conversations.get(key) ?? new ConversationRecord(endpoints, userid, twinRecordId, title)
        conversations.set(key, conversation)
        const created = new SideRecord(conversation, isOtherParty, script)
        conversation.sides.push(created)
        records.set(created.id, created)
        return created
      },
      refused(reason) {
        refusals.push(reason)
        endpoints.log(`Refused ${PATH}: ${reason}`)
      },
    })
    connections.add(connection)
    socket.on('close', () => connections.delete(connection))
  })

  const sideOf = (record: SideRecord | undefined): Side | undefined =>
    record && (record.isOtherParty ? 'remote' : 'local')
  const connectionsOf = (side: Side) =>
    [...connections].filter(({ record }) => sideOf(record) === side)

  return {
    /** What the service will recognise in the sound of both sides of the next records. */
    say(sentences: readonly Sentence[]) {
      script = sentences
    },
    /** Sends a reply to a side, as if it had come from the sound. */
    tell(side: Side, header: Fields, payload?: Buffer) {
      for (const connection of connectionsOf(side)) connection.send(header, payload)
    },
    /** Cuts the connections of a side. */
    drop(side: Side) {
      for (const { socket } of connectionsOf(side)) socket.terminate()
    },
    /** Takes nothing more from a side, though its connection stays. */
    stall(side: Side) {
      for (const { socket } of connectionsOf(side)) socket.pause()
    },
    /** The records since the last reset, oldest first; both sides of a conversation have one. */
    records: () =>
      [...records.values()].map(record => ({
        id: record.id,
        side: sideOf(record),
        twinRecordId: record.conversation.twinRecordId,
        sound: Buffer.concat(record.sound),
        isComplete: record.isComplete,
      })),
    /** Why frames were refused. */
    refusals: () => refusals,
  }
}
