import { until } from '@vueuse/core'
import { watch } from 'vue'
import type { Feature } from '../app/features'
import { REALTIME_TASK_IDS } from '../app/takeover'
import { desktopBridge } from '../foundation/bridge'
import { useI18nMessageGlobal } from '../foundation/locales'
import { toast, untilClosed } from '../foundation/toast'
import { useSimultaneousInterpretationStore } from './interpretation-store'
import { describeRecorderFailure } from './recorder-failure'

/** An interpretation goes on while another page is shown, so what it has to say is said from here. */
function setup() {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const interpretation = useSimultaneousInterpretationStore()

  interpretation.onAutoPause = () =>
    toast.warning(globalLocaleMsg('simultaneousInterpretation.autoPauseTip'))
  interpretation.onNetworkError = () => {
    interpretation.networkErrorMsg = globalLocaleMsg('common.networkErrorWarn')
    toast.error(interpretation.networkErrorMsg)
  }
  watch(
    () => interpretation.recordingError,
    (error, _, onCleanup) => {
      const failure = describeRecorderFailure(error)
      if (!failure) return
      // A microphone that stays open is told of until the user has seen it, or there is other news.
      const isHeld = error?.cause === 'soundHeld'
      const { close } = toast.error(failure, isHeld ? untilClosed : {})
      if (isHeld) onCleanup(close)
    },
  )
}

export default {
  setup,
  task: {
    id: REALTIME_TASK_IDS.SIMULTANEOUS_INTERPRETATION,
    state() {
      const { status, isStarting } = useSimultaneousInterpretationStore()
      return status === 'idle' && !isStarting ? 'idle' : 'active'
    },
    async stop(reason) {
      if (reason === 'user' || reason === 'fatalError') desktopBridge?.si.restoreMainWindow()
      const interpretation = useSimultaneousInterpretationStore()
      const ended = interpretation.stop()
      // Who comes next needs the sound, and not what the service still says to the end.
      const isSilent = () => interpretation.recordingStatus === 'idle' && !interpretation.isStarting
      await (reason === 'user' ? Promise.race([ended, until(isSilent).toBe(true)]) : ended)
    },
  },
  // The service may still lack the end of a recording that is over. When the application ends, the shell waits.
  save: async reason => reason === 'logout' && desktopBridge?.recorder.stop(),
  requestAutoStart: () => useSimultaneousInterpretationStore().requestAutoStart(),
} satisfies Feature
