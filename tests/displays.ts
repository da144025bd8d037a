/**
 * One display for each test file that runs at the same time: on a shared one they would take the
 * focus from each other. The first keeps the display that the run was started with.
 */
import type { TestProject } from 'vitest/node'
import { startDisplay } from '../scripts/display.mjs'

export async function setup({ config }: TestProject) {
  const given = process.env.DISPLAY
  if (!given) return
  const displays = [given]
  const ends: (() => void)[] = []
  for (let worker = 1; worker < Number(config.maxWorkers ?? 1); worker++) {
    ends.push(await startDisplay())
    displays.push(process.env.DISPLAY!)
  }
  process.env.DISPLAY = given
  process.env.TEST_DISPLAYS = displays.join(' ')
  return () => {
    for (const end of ends) end()
  }
}
