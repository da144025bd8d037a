/** What the application costs beside the least that could do the same, both measured in one run. */
export interface Figure {
  name: string
  /** The ratio that ours may reach. */
  aim: number
  /** One measurement of each side, repeated in turns. */
  prepare: () => Promise<{
    ours: () => Promise<number>
    bare: () => Promise<number>
    end?: () => Promise<unknown>
  }>
  rounds: number
}

export async function measure({ name, aim, prepare, rounds }: Figure) {
  const { ours, bare, end } = await prepare()
  const times = { ours: [] as number[], bare: [] as number[] }
  for (let round = 0; round < rounds; round++) {
    times.bare.push(await bare())
    times.ours.push(await ours())
  }
  await end?.()
  const ratio = median(times.ours) / median(times.bare)
  const sides = `${median(times.ours).toFixed(1)} ms against ${median(times.bare).toFixed(1)} ms`
  console.log(`${name}: ${ratio.toFixed(2)} (aim: at most ${aim}; ${sides})`)
}

function median(values: number[]) {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}
