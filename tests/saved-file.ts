/*
 * Runs an action that makes the app download something, then returns the name and bytes of the
 * file that is new in the download folder, waiting until the app's output reports one more
 * download.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect } from 'vitest'
import type { App } from './app'
import { until } from './until'

/** The file that an action downloads, once it is whole. */
export async function savedFile(app: App, action: () => Promise<unknown>) {
  const files = () => (existsSync(app.downloads) ? readdirSync(app.downloads) : [])
  // One more than the number of matches, so what counts is that it rises.
  const finished = () => app.output.split('Download successfully').length
  const [filesBefore, finishedBefore] = [files(), finished()]
  await action()
  await until(() => expect(finished()).toBeGreaterThan(finishedBefore))
  const name = files().find(one => !filesBefore.includes(one))!
  return { name, content: readFileSync(join(app.downloads, name)) }
}
