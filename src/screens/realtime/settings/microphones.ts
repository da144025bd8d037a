import { useSimultaneousInterpretationStore } from '../interpretation-store'

/** Lists the microphones anew. When the chosen one is gone, the system's own takes its place. */
export async function fetchMicDevices() {
  const interpretation = useSimultaneousInterpretationStore()
  await interpretation.refreshDevices()
  const { input, current } = interpretation.audioDevices
  const source = interpretation.form.audioSourceConfig
  if (input.includes(source.micDevice)) return
  source.micDevice = input.includes(current) ? current : (input[0] ?? '')
}
