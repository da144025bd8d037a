import type { LocationQuery } from 'vue-router'
import type { TransDeviceSummary } from '../../foundation/api/devices'
import { useI18nMessageGlobal } from '../../foundation/locales'

export type RecordPlatform = 'web' | 'app' | 'device'
export type ListType = 'history' | 'collect'
export type TimeFilter = 'all' | 'week' | 'month' | 'year'

/** The kinds of records; those that begin with "fyj" come from translator devices. */
export type RecordScene =
  | 'text'
  | 'doc'
  | 'simul'
  | 'ai-simul'
  | 'audio'
  | 'ocr'
  | 'fyj_voice'
  | 'fyj_session'
  | 'fyj_ocr'
  | 'fyj_tape'
  | 'fyj_lecture'
  | 'fyj_assist'
  | 'fyj_meeting'
  | 'fyj_si_telecom'

export type RecordType = RecordScene | 'all'

/** One entry of the lists. Each scene fills its own fields. */
export interface TranslationRecord {
  recordId: string
  /** Names the bookmark; "default" until the service has named a new one. */
  favorId?: string
  favor?: boolean
  scene: RecordScene
  /** 3 marks an interpretation with the earbuds, "PART" the bookmark of a photo's single sentence. */
  type?: number | string
  srcLang: string
  targetLang: string
  /** The languages that were recognised where `srcLang` is "lang-Auto". */
  recogLangs?: string[]
  srcText?: string
  targetText?: string
  title?: string
  desc?: string
  simulDesc?: string
  /** Milliseconds since 1970. */
  createTime?: number | string
  updateTime?: number | string

  fileType?: string
  filePage?: number
  fileSize?: number
  /** "running", "success" or "failed" wherever the library shows it. */
  transStatus?: string
  progress?: number | string
  imgTrans?: boolean
  pdfCompare?: boolean
  modelType?: string

  /** "DAUB" marks a photo over which the translation is drawn. */
  ocrType?: string
  thumbnail?: string
  srcImageUrl?: string
  targetImageUrl?: string
  /** The number of a sentence, where a photo's sentence stands for a record. */
  seq?: number

  termExplanation?: string
  termExplanationResult?: string
  summaryId?: unknown
  aiSummary?: unknown
  aiSummaryResult?: unknown
  aiSummaryContent?: unknown
  aiSummaryId?: unknown
  aiSummaryStatus?: unknown

  /** Selected by the user; never sent. */
  isChecked?: boolean
}

interface Tab<Name extends string> {
  name: Name
  /** Key of the message catalog. */
  label: string
}

interface Option<Value extends string> {
  value: Value
  label: string
}

const tab = <Name extends string>(name: Name, label: string): Tab<Name> => ({
  name,
  label: `dataCenter.${label}`,
})
const option = <Value extends string>(value: Value, label: string): Option<Value> => ({
  value,
  label: `dataCenter.${label}`,
})

export const platfromTabs: readonly Tab<RecordPlatform>[] = [
  tab('web', 'webEnd'),
  tab('app', 'appEnd'),
  tab('device', 'deviceEnd'),
]

export type TypeTabs = readonly Tab<RecordType>[]

export const webTypeTabs: TypeTabs = [
  tab('all', 'all'),
  tab('text', 'textTranslate'),
  tab('doc', 'docTranslate'),
  tab('simul', 'simulTranslate'),
  tab('ai-simul', 'aiSimulTranslate'),
]

export const appTypeTabs: TypeTabs = [
  tab('all', 'all'),
  tab('text', 'textTranslate'),
  tab('audio', 'audioTranslate'),
  tab('simul', 'simulTranslate'),
  tab('ocr', 'imgTranslate'),
]

const voice = tab('fyj_voice', 'audioTranslate')
const photo = tab('fyj_ocr', 'imgTranslate')
const lecture = tab('fyj_lecture', 'lectureTranslate')
const subtitles = tab('fyj_assist', 'assistTranslate')

const a1Tabs: TypeTabs = [
  voice,
  tab('fyj_session', 'sessionTranslate'),
  photo,
  tab('fyj_tape', 'tapeTranslate'),
  lecture,
  subtitles,
]
const a2Tabs: TypeTabs = [voice, photo]
const a3Tabs: TypeTabs = [voice, tab('fyj_session', 'faceTranslate'), photo]
const a4Tabs: TypeTabs = [
  voice,
  tab('fyj_session', 'meetingTranslate'),
  photo,
  tab('fyj_tape', 'listenTranslate'),
  subtitles,
  lecture,
  tab('fyj_meeting', 'groupTranslate'),
  tab('fyj_si_telecom', 'telTranslate'),
]

/**
 * The models whose records the library shows, by the keys of their product names, in the order in which
 * a device's label is searched for them.
 */
const deviceTabMap: readonly (readonly [model: string, tabs: TypeTabs])[] = [
  ['dataCenter.qzfdualyj2', a4Tabs],
  ['dataCenter.qzfdualyj', a1Tabs],
  ['dataCenter.qzfyj4', a3Tabs],
  ['dataCenter.qzfyj3', a2Tabs],
]

const availableTranslators = deviceTabMap.map(([model]) => model)

export const timeOptions: readonly Option<TimeFilter>[] = [
  option('all', 'allTime'),
  option('week', 'recentWeek'),
  option('month', 'recentMonth'),
  option('year', 'recentYear'),
]

export const listTypeOptions: readonly Option<ListType>[] = [
  option('history', 'historyRecord'),
  option('collect', 'favorRecord'),
]

/** Beside these languages, the standard one of China is called by its own name. */
export const sensitiveMinorityLang: readonly string[] = ['uyghur-CN', 'tibetan-CN']

/** The query of "/data-center", with which other pages open the library as they need it. */
export interface DataCenterQuery {
  platform?: RecordPlatform
  type?: RecordType
  searchKey?: string
  listType?: ListType
  timeFilter?: TimeFilter
  /** A device's label. */
  activeDevice?: string
  /** Opens this record, once the first page of the list is there. */
  detailRecordId?: string
}

/** A query may hold anything: values that the library doesn't know count as absent. */
export function readQuery(query: LocationQuery): DataCenterQuery {
  const text = (name: string) => [query[name]].flat()[0] || undefined
  const known = <Value extends string>(name: string, values: readonly Value[]) =>
    values.find(value => value === text(name))
  return {
    platform: known(
      'platform',
      platfromTabs.map(({ name }) => name),
    ),
    type: text('type') as RecordType | undefined,
    searchKey: text('searchKey'),
    listType: known(
      'listType',
      listTypeOptions.map(({ value }) => value),
    ),
    timeFilter: known(
      'timeFilter',
      timeOptions.map(({ value }) => value),
    ),
    activeDevice: text('activeDevice'),
    detailRecordId: text('detailRecordId'),
  }
}

export interface BoundDeviceOption {
  /** Product name and device id with a space between them: the device's identity in the library. */
  label: string
  value: string
  /** As the service describes it, under the name that the library knows. */
  exProps: TransDeviceSummary
}

/** The product name may hold spaces of its own, the id has none. */
export const deviceIdOf = (deviceLabel: string) =>
  deviceLabel.slice(deviceLabel.lastIndexOf(' ') + 1)

/** The tabs of a device's model; none for a label that names no known model. */
export function deviceTabsOf(deviceLabel: string) {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  return deviceTabMap.find(([model]) => deviceLabel.includes(globalLocaleMsg(model)))?.[1]
}

/** The devices that the library offers, under the names that it knows. */
export function deviceOptionsOf(devices: readonly TransDeviceSummary[]): BoundDeviceOption[] {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const offered: string[] = availableTranslators.map(model => globalLocaleMsg(model))
  return devices.flatMap(device => {
    const isA5 = device.productName === globalLocaleMsg('dataCenter.qzfdualyjtb')
    const productName = isA5 ? globalLocaleMsg('dataCenter.qzfdualyj2') : device.productName
    if (!offered.includes(productName)) return []
    const label = `${productName} ${device.deviceId}`
    return [{ label, value: label, exProps: { ...device, productName } }]
  })
}

const EARBUDS = 3

export const isAiSimulRecord = ({ scene, type }: Pick<TranslationRecord, 'scene' | 'type'>) =>
  scene === 'ai-simul' || (scene === 'simul' && Number(type) === EARBUDS)

/** Such a document goes without a question when it is deleted. */
export const isNeverTranslated = ({ scene, transStatus }: TranslationRecord) =>
  scene === 'doc' && transStatus === 'failed'

/** Every record that enters a list passes here. */
export function normalizeRecord(record: TranslationRecord, inAiSimulList = false) {
  record.isChecked = false
  if (inAiSimulList || isAiSimulRecord(record)) record.scene = 'ai-simul'
  return record
}
