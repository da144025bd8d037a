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

/** Characters that some system doesn't allow in a file's name. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const FORBIDDEN = /[\\/:*?"<>|\u0000-\u001f]/g

/** The name under which a session's file is saved. */
export function fileNameOf(scene: string, kind: FileKind) {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const title = scene.replace(FORBIDDEN, '_').trim().replace(/^\.+/, '')
  return (title || globalLocaleMsg('tazu.untitled')) + kinds[kind].suffix
}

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
    const name = fileNameOf(detail.scene, kind)
    if (await downloadRemoteFileByBlob(address, name)) toast.success(text(kinds[kind].done))
  } catch (error) {
    showFailure(error)
  }
}
