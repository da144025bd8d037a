/** A display for each test file: on a shared one the applications would take the focus from each other. */
import { afterAll } from 'vitest'
import { startDisplay } from '../scripts/display.mjs'

afterAll(await startDisplay())
