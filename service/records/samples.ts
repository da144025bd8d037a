import type { TranslatorDevice } from './devices'
import { AI_INTERPRETATION, type LibraryRecord, type RecordContent } from './library'
import type { PhotoAddress } from './photos'
import { documents, sentences, signs, talks } from './sample-texts'

const HOUR = 60 * 60 * 1000
const ENGLISH = 'en-US'
const CHINESE = 'cmn-Hans-CN'

const pick = <T>(list: readonly T[], number: number) => list[number % list.length] as T

/** Both directions of the pair take turns. */
function pair(number: number, english: string, chinese: string): RecordContent {
  return number % 2 === 0
    ? { srcLang: ENGLISH, targetLang: CHINESE, srcText: english, targetText: chinese }
    : { srcLang: CHINESE, targetLang: ENGLISH, srcText: chinese, targetText: english }
}

function text(number: number): RecordContent {
  const content = pair(number, ...pick(sentences, number))
  if (number % 5 === 0) {
    return { ...content, recogLangs: [content.srcLang], srcLang: 'lang-Auto' }
  }
  if (number % 7 !== 0) return content
  const about = `**${content.srcText?.split(/[ ，。？]/)[0]}**: an everyday expression.`
  return { ...content, termExplanation: JSON.stringify({ content: about }) }
}

function talk(number: number): RecordContent {
  const [title, about] = pick(talks, number)
  const { srcText, targetText, ...languages } = pair(number, ...pick(sentences, number))
  return { ...languages, title, desc: about, simulDesc: about, srcText, targetText }
}

function document(number: number): RecordContent {
  const [title, fileType, filePage] = pick(documents, number)
  return {
    srcLang: 'en',
    targetLang: 'zh',
    title,
    fileType,
    filePage,
    fileSize: 48_000 * (number + 1),
    transStatus: number % 8 === 5 ? 'failed' : 'success',
    progress: '100',
    imgTrans: false,
    pdfCompare: false,
    modelType: 'common',
  }
}

function photo(number: number, address: PhotoAddress): RecordContent {
  const lines = pick(signs, number)
  const ocrText = lines.map(([targetText, srcText], place) => ({
    seq: place + 1,
    srcText,
    targetText,
  }))
  const source = address(
    'photo',
    number,
    ocrText.map(({ srcText }) => srcText),
  )
  const translations = ocrText.map(({ targetText }) => targetText)
  const isDrawnOver = number % 4 === 3
  return {
    srcLang: CHINESE,
    targetLang: ENGLISH,
    type: '',
    ocrType: isDrawnOver ? 'DAUB' : '',
    ocrText,
    thumbnail: source,
    srcImageUrl: source,
    targetImageUrl: address(isDrawnOver ? 'layer' : 'photo', number, translations),
  }
}

interface Kind {
  scene: string
  platform: string
  count: number
  content: (number: number) => RecordContent
}

/** Some three hundred records of every kind, from the last hours back to more than a year ago. */
export function sampleRecords(owner: string, devices: TranslatorDevice[], address: PhotoAddress) {
  const now = Date.now()
  const picture = (number: number) => photo(number, address)
  const earbuds = (number: number) => ({ ...talk(number), type: AI_INTERPRETATION })
  const [a4, a1, a2] = devices.map(({ deviceId }) => deviceId)
  const onDevice = (
    deviceId: string | undefined,
    scene: string,
    content: Kind['content'],
  ): Kind => ({
    scene,
    platform: 'Device',
    count: 7,
    content: number => ({ ...content(number), deviceId }),
  })
  const kinds: Kind[] = [
    { scene: 'text', platform: 'Web', count: 64, content: text },
    { scene: 'doc', platform: 'PC', count: 18, content: document },
    { scene: 'simul', platform: 'PC', count: 20, content: talk },
    { scene: 'simul', platform: 'PC', count: 45, content: earbuds },
    { scene: 'text', platform: 'Android', count: 12, content: text },
    { scene: 'audio', platform: 'IOS', count: 18, content: text },
    { scene: 'simul', platform: 'Android', count: 8, content: talk },
    { scene: 'ocr', platform: 'IOS', count: 16, content: picture },
    ...[
      'fyj_tape',
      'fyj_assist',
      'fyj_lecture',
      'fyj_meeting',
      'fyj_si_telecom',
      'fyj_session',
    ].map(scene => onDevice(a4, scene, talk)),
    ...['fyj_session', 'fyj_tape', 'fyj_lecture', 'fyj_assist'].map(scene =>
      onDevice(a1, scene, talk),
    ),
    ...[a4, a1, a2].flatMap(device => [
      onDevice(device, 'fyj_voice', text),
      onDevice(device, 'fyj_ocr', picture),
    ]),
  ]
  return kinds.flatMap(({ scene, platform, count, content }, kind) =>
    Array.from({ length: count }, (_, number): LibraryRecord => {
      const age = (number + kind / kinds.length) ** 2.2 * HOUR
      const createTime = Math.round(now - age)
      const recordId = `sample-${kind}-${number}`
      const isFavourite = number % 6 === 2
      return {
        recordId,
        owner,
        scene,
        platform,
        createTime,
        updateTime: createTime,
        ...(isFavourite && { favorId: `${recordId}-favourite`, favorTime: createTime }),
        // Neighbours of different kinds shall not say the same.
        content: content(scene === 'doc' ? number : number + 5 * kind),
      }
    }),
  )
}
