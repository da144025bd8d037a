/*
 * Exports the sound or the transcript of a past session. The kind picks an entry of one table,
 * which gives the field that holds the address, the ending of the file name and the messages. The
 * session comes from a callback awaited inside the try, so a failed lookup is shown in the same
 * way as a failed download.
 */
import { showFailure } from '../../foundation/failure'
import { downloadRemoteFileByBlob } from '../../foundation/files'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import type { InterviewHistoryDetail } from './history-api'

export type FileKind = 'audio' | 'doc'

const kinds = {
  audio: {
    suffix: '-音频.wav',
    address: 'audioUrl',
    done: 'exportAudioStarted',
    missing: 'exportNoAudio',
  },
  doc: {
    suffix: '-文稿.docx',
    address: 'transcriptDocUrl',
    done: 'exportDocStarted',
    missing: 'exportNoDoc',
  },
} as const

export const addressOf = (detail: InterviewHistoryDetail, kind: FileKind) =>
  detail[kinds[kind].address]

/** Saves a file of the session that `find` gives, and says what comes of it. */
export async function exportSessionFile(
  kind: FileKind,
  find: () => InterviewHistoryDetail | Promise<InterviewHistoryDetail>,
) {
  const text = (key: string) => useI18nMessageGlobal().globalLocaleMsg(`tazu.${key}`)
  try {
    const detail = await find()
    const address = addressOf(detail, kind)
    if (!address) return void toast.warning(text(kinds[kind].missing))
    // A title of blanks trims to an empty string, so the text for untitled sessions takes its
    // place.
    const name = (detail.scene.trim() || text('untitled')) + kinds[kind].suffix
    if (await downloadRemoteFileByBlob(address, name)) toast.success(text(kinds[kind].done))
  } catch (error) {
    showFailure(error)
  }
}
