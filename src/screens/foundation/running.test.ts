/*
 * Checks useRunning with a promise that the test itself rejects, so that the first work stays open
 * as long as needed.
 */
import { expect, test } from 'vitest'
import { useRunning } from './running'

test('runs once at a time for each key, and again after a failure', async () => {
  const { run, isRunning } = useRunning()
  let fail = () => {}
  const first = run(
    () => new Promise((_, reject) => (fail = () => reject(new Error('broken')))),
    'a',
  )

  expect(await run(() => 'again', 'a')).toBeUndefined()
  expect(await run(() => 'beside it', 'b')).toBe('beside it')
  expect([isRunning('a'), isRunning('b')]).toEqual([true, false])

  // run called the work synchronously, so fail is by now the function that rejects it.
  fail()
  await expect(first).rejects.toThrow('broken')
  expect(isRunning('a')).toBe(false)
  expect(await run(() => 'again', 'a')).toBe('again')
})
