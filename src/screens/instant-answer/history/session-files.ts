import { downloadRemoteFileByBlob } from '../../foundation/files'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { toast } from '../../foundation/toast'
import type { InterviewHistoryDetail } from './history-api'

export type FileKind = 'audio' | 'doc'

const kinds = {
  audio: { suffix: '-音频.wav', address: 'audioUrl', done: 'exportAudioStarted' },
  doc: { suffix: '-文稿.docx', address: 'transcriptDocUrl', done: 'exportDocStarted' },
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

/** Fails with what went wrong. */
export async function saveSessionFile(detail: InterviewHistoryDetail, kind: FileKind) {
  await downloadRemoteFileByBlob(addressOf(detail, kind), fileNameOf(detail.scene, kind))
  toast.success(useI18nMessageGlobal().globalLocaleMsg(`tazu.${kinds[kind].done}`))
}
