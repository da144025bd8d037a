/** What the application costs beside the least that could do the same, both measured in one run. */
export interface Figure {
  name: string
  /** The ratio that ours may reach, the milliseconds that it may take longer, or another limit in words. */
  aim: number | { longer: number } | string
  /** One measurement of each side, repeated in turns. */
  prepare: () => Promise<{
    ours: () => Promise<number>
    bare: () => Promise<number>
    end?: () => Promise<unknown>
  }>
  rounds: number
  /** Of the measurements; milliseconds unless the figure says otherwise. */
  unit?: string
  /** What stands for all rounds of a side; `typical` unless the figure says otherwise. */
  summary?: (times: number[]) => number
}

export async function measure({
  name,
  aim,
  prepare,
  rounds,
  unit = 'ms',
  summary = typical,
}: Figure) {
  const { ours, bare, end } = await prepare()
  const times = { ours: [] as number[], bare: [] as number[] }
  for (let round = 0; round < rounds; round++) {
    times.bare.push(await bare())
    times.ours.push(await ours())
  }
  await end?.()
  const [ourTime, bareTime] = [summary(times.ours), summary(times.bare)]
  const isDifference = typeof aim === 'object'
  const result = isDifference
    ? `${(ourTime - bareTime).toFixed(1)} ${unit} longer`
    : (ourTime / bareTime).toFixed(2)
  const limit = typeof aim === 'string' ? aim : `at most ${isDifference ? aim.longer : aim}`
  const sides = `${ourTime.toFixed(1)} ${unit} against ${bareTime.toFixed(1)} ${unit}`
  console.log(`${name}: ${result} (aim: ${limit}; ${sides})`)
}

export function median(values: number[]) {
  const sorted = values.toSorted((a, b) => a - b)
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN
}

/** The mean without the fastest and the slowest tenth. */
function typical(values: number[]) {
  const cut = Math.floor(values.length / 10)
  const kept = values.toSorted((a, b) => a - b).slice(cut, values.length - cut)
  return kept.reduce((sum, value) => sum + value, 0) / kept.length
}
