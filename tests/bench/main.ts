/*
 * Runs the benchmarks one after the other in the order of the list, because each `measure` is
 * awaited before the next begins. The environment variable BENCH narrows them down to figures
 * whose name contains it.
 */
import { longAnswer, longInterview } from './answers'
import { caption, longMeeting } from './captions'
import {
  longConversation,
  translatedSpeech,
  turnFrames,
  turnInPage,
  turnInShell,
} from './conversation'
import { deviceTranscript, drawerOpening } from './drawer'
import { explanation } from './explanation'
import { measure } from './figure'
import { history } from './history'
import { libraryFrames, libraryMemory } from './library'
import { popupOpening } from './popup'
import { screenshot } from './screenshot'
import { bridge, start } from './shell'
import { termbaseFrames, termbaseKey } from './termbase'
import { firstWord } from './translation'

const figures = [
  start,
  bridge,
  firstWord,
  history,
  libraryFrames,
  libraryMemory,
  explanation,
  longAnswer,
  longInterview,
  caption,
  longMeeting,
  popupOpening,
  screenshot,
  drawerOpening,
  deviceTranscript,
  termbaseFrames,
  termbaseKey,
  translatedSpeech,
  longConversation,
  turnInShell,
  turnInPage,
  turnFrames,
]
/**
 * Unset or empty runs everything. Upper and lower case matter, and it is the text in `name` that
 * counts: `2,000 terms` picks both termbase figures, `termbaseKey` picks neither.
 */
const wanted = process.env.BENCH
for (const figure of figures) if (!wanted || figure.name.includes(wanted)) await measure(figure)
