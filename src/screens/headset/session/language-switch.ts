import { watch } from 'vue'
import { createQueue } from '@/common/queue'
import type { AiSimulCommandResult, AiSimulLanguageUpdate } from '@/shell/bridge/contract'
import { toast } from '../../foundation/toast'
import { useAiSimulLanguageListStore } from '../languages/language-list-store'

type Pair = [source: string, target: string]

interface Options {
  /** Another value for each session. */
  session: () => unknown
  /** Whether the session takes another pair now. */
  isOpen: () => boolean
  prepare: (...pair: Pair) => Promise<AiSimulLanguageUpdate>
  update: (update: AiSimulLanguageUpdate) => Promise<AiSimulCommandResult>
}

/** Hands the chosen languages on to the running session; a refused choice is taken back. */
export function followLanguageChoice({ session, isOpen, prepare, update }: Options) {
  const languages = useAiSimulLanguageListStore()
  const inOrder = createQueue()
  /** The pair that a refused change has gone back to. */
  let restored: string | undefined

  watch([() => languages.sourceLang, () => languages.targetLang], (pair, previous) => {
    const isRestored = restored === pair.join()
    restored = undefined
    if (!isOpen()) return
    const asked = session()
    inOrder(() => change(asked, pair, isRestored ? undefined : previous)).catch(error =>
      console.error('[AiSimul] failed to switch language:', error),
    )
  })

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
