import { onScopeDispose } from 'vue'
import { docTransProgress, docTransSubmit, shownStatus } from './api/documents'
import { useClickGuard } from './click-guard'
import { showFailure } from './failure'
import { type Turn, useLatestOnly } from './latest-only'
import { useI18nMessageGlobal } from './locales'
import { dataOf } from './request'

const TOO_OFTEN = '100004'
const MOST_AT_ONCE = 20

/** A document as a list holds it, whose state is kept up to date there. */
interface ListedDocument {
  recordId: string
  srcLang: string
  targetLang: string
  transStatus?: string
  /** Percent. */
  progress?: number | string
  imgTrans?: boolean
  pdfCompare?: boolean
  modelType?: string
}

interface DocumentProgressOptions {
  documents: () => ListedDocument[]
  /** Milliseconds between two questions. */
  period: number
  /** A refusal has shown that the list is out of date. */
  reload: () => void
  /** Key of what is said when the service wants to be asked less often. */
  tooOften: string
}

/** Follows the documents of a list that are still being translated, and begins failed ones again. */
export function useDocumentProgress(options: DocumentProgressOptions) {
  const { documents, period, reload, tooOften } = options
  const guard = useClickGuard()
  const follows = useLatestOnly()
  let timer: ReturnType<typeof setInterval> | undefined
  /** From when each document's state is: a late answer, or one from before it began anew, is older. */
  const knownAt = new Map<string, number>()

  const running = () => documents().filter(({ transStatus }) => transStatus === 'running')

  /** Asks for these documents now, and from then on for those that aren't ready. */
  function follow(first = running()) {
    stop()
    const turn = follows.begin()
    ask(first, turn)
    timer = setInterval(() => ask(running(), turn), period)
  }

  function stop() {
    follows.cancel()
    clearInterval(timer)
  }

  function ask(asked: ListedDocument[], turn: Turn) {
    const recordIds = asked.map(({ recordId }) => recordId)
    for (let start = 0; start < recordIds.length; start += MOST_AT_ONCE) {
      void update(recordIds.slice(start, start + MOST_AT_ONCE), turn)
    }
  }

  async function update(recordIds: string[], turn: Turn) {
    const askedAt = performance.now()
    try {
      const states = dataOf(await docTransProgress({ recordIds }))
      if (!turn.isLatest) return
      for (const document of documents()) {
        const state = states?.[document.recordId]
        if (!state || (knownAt.get(document.recordId) ?? 0) > askedAt) continue
        knownAt.set(document.recordId, askedAt)
        document.transStatus = shownStatus(state.status)
        document.progress = Number.parseInt(state.progress, 10) || 0
      }
    } catch (error) {
      if (turn.isLatest) showFailure(error)
    }
  }

  const retry = (document: ListedDocument, onTooOften?: () => void) =>
    guard(async () => {
      const { recordId, srcLang, targetLang, imgTrans, pdfCompare, modelType = '' } = document
      try {
        const reply = await docTransSubmit({
          recordIds: [recordId],
          srcLang,
          targetLang,
          img: Boolean(imgTrans),
          pdfCompare: Boolean(pdfCompare),
          modelType,
        })
        const [refused] = dataOf(reply) ?? []
        if (!refused) return begin(recordId)
        reload()
        if (refused.failedCode !== TOO_OFTEN) return showFailure(refused.failedReason)
        onTooOften?.()
        showFailure(useI18nMessageGlobal().globalLocaleMsg(tooOften))
      } catch (error) {
        showFailure(error)
      }
    }, document.recordId)

  function begin(recordId: string) {
    knownAt.set(recordId, performance.now())
    const listed = documents().find(one => one.recordId === recordId)
    if (listed) Object.assign(listed, { transStatus: 'running', progress: 0 })
  }

  onScopeDispose(stop)
  return { follow, stop, retry }
}
