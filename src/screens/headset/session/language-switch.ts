import { watch } from 'vue'
import { createQueue } from '@/common/queue'
import type { AiSimulCommandResult, AiSimulLanguageUpdate } from '@/shell/bridge/contract'
import { toast } from '../../foundation/toast'
import { useAiSimulLanguageListStore } from '../languages/language-list-store'

type Pair = [source: string, target: string]

interface Options {
  /** Another value for each session. */
  session: () => unknown
  /** "busy": the session begins or connects, and takes another pair only after that. */
  readiness: () => 'closed' | 'busy' | 'open'
  prepare: (...pair: Pair) => Promise<AiSimulLanguageUpdate>
  update: (update: AiSimulLanguageUpdate) => Promise<AiSimulCommandResult>
}

/** Hands the chosen languages on to the running session; a refused choice is taken back. */
export function followLanguageChoice({ session, readiness, prepare, update }: Options) {
  const languages = useAiSimulLanguageListStore()
  const inOrder = createQueue()
  /** The pair that a refused change has gone back to. */
  let restored: string | undefined
  /** The pair before the choices that a busy session has yet to hear of. */
  let former: Pair | undefined

  watch([() => languages.sourceLang, () => languages.targetLang], (pair, previous) => {
    const isRestored = restored === pair.join()
    restored = undefined
    if (readiness() === 'open') submit(pair, isRestored ? undefined : previous)
    else if (readiness() === 'busy') former ??= previous
  })

  watch(readiness, state => {
    if (state === 'busy') return
    if (state === 'open' && former) submit([languages.sourceLang, languages.targetLang], former)
    former = undefined
  })

  function submit(pair: Pair, previous: Pair | undefined) {
    const asked = session()
    inOrder(() => change(asked, pair, previous)).catch(error =>
      console.error('[AiSimul] failed to switch language:', error),
    )
  }

  async function change(asked: unknown, pair: Pair, previous: Pair | undefined) {
    const prepared = await prepare(...pair)
    if (session() !== asked) return
    const result = await update(prepared)
    if (result.ok || session() !== asked) return
    toast.error(result.error.message)
    const isStillChosen = pair.join() === [languages.sourceLang, languages.targetLang].join()
    // Where the way back is refused too, there is nothing left to go back to.
    if (!isStillChosen || !previous) return
    restored = previous.join()
    ;[languages.sourceLang, languages.targetLang] = previous
  }
}
