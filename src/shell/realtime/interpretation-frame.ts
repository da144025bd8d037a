/** The frames of the interpretation socket, as the shell sends and reads them. */
import { isRecord } from '@/common/is-record'
import {
  encodeFrame,
  type FrameHeader,
  type FrameKind,
  requestBase,
  SUCCESS,
} from '@/common/speech-cloud-frame'
import type { ServiceAuth } from '../bridge/contract'
import { titleOfToday } from '../record-title'

interface FrameContent {
  cid: string
  sourceLang: string
  targetLang: string
  auth: ServiceAuth
  autoDirection: boolean
  recordId: string
  /** Without one the record is named after the day. */
  recordTitle?: string
}

interface InterpretationReply {
  /** Empty on success. */
  errorCode: string
  recordId: string
  /** Recognition or translation; other replies bring no text. */
  kind?: 'iat' | 'its'
  text: string
  isFinal: boolean
  segmentStart: boolean
  /** Milliseconds from the start of the audio. */
  begin: number
  end: number
}

export function interpretationFrame(content: FrameContent, kind: FrameKind, pcm?: Uint8Array) {
  const { auth, recordTitle = titleOfToday('沉浸式翻译记录') } = content
  const { type, lastFrame = false, lastSession = false } = kind
  const header = {
    type,
    s: '',
    cid: content.cid,
    l: lastFrame,
    c: {
      base: { ...requestBase(auth, 'PC'), devicetype: 0 },
      param: {
        source: [content.sourceLang],
        target: content.targetLang,
        voicename: 'catherine',
        speed: 50,
        vadtime: 5000,
        timestamp: `${Date.now()}`,
        token: auth.accesskey,
        sauthid: '',
        sauthtime: '',
        translator: ['com'],
        pgsflag: true,
        autotts: 'false',
        autodirection: content.autoDirection,
        retdirectpgs: true,
        reqcodec: { format: 'raw', bit: 16, rate: 16000, channels: 1, framesize: 1280 },
        hotwordIds: [],
        savetransrecord: true,
        recordid: content.recordId,
        recordtitle: recordTitle,
        lastsession: lastSession,
        livereqparam: { liveid: '', pause: false },
        llmtransparam: { llmtrans: false },
        extparam: { respectTrans: 'false', smartTTS: 'true' },
        roleseparate: false,
        scene: 0,
      },
    },
  }
  return encodeFrame(header, pcm)
}

export function readInterpretationReply(header: FrameHeader): InterpretationReply {
  const text = (value: unknown) => (typeof value === 'string' ? value : '')
  const kind = header.t === 'iat' || header.t === 'its' ? header.t : undefined
  const code = text(header.c)
  const { itsrinfo, iatresulttime } = header
  const itsTimes = isRecord(itsrinfo) ? itsrinfo.itsreqtim : undefined
  const [begin, end] = timesOf(kind === 'its' ? itsTimes : iatresulttime)
  return {
    errorCode: code === SUCCESS ? '' : code,
    recordId: text(header.recordid),
    kind,
    text: text(header.pr) || text(header.r),
    isFinal: header.pgs === 'true',
    segmentStart: header.segmentstart === true,
    begin,
    end,
  }
}

function timesOf(times: unknown): [begin: number, end: number] {
  const [begin, end] = Array.isArray(times) ? times : []
  return [Number(begin) || 0, Number(end) || 0]
}
