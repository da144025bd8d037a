import type { Endpoints } from '../endpoints'
import { registerAssist } from './assist'
import { registerCatalogue } from './catalogue'
import type { Platform } from './requests'
import { registerSpeech } from './speech-socket'
import { SpeechCloudSteering } from './steering'
import { registerTokens, Tokens } from './tokens'
import { registerDetection, registerTranslation } from './translation'

/** The speech cloud: its token service, language catalogue and sockets. */
export function speechCloud(endpoints: Endpoints) {
  const tokens = new Tokens(endpoints.store)
  const steering = new SpeechCloudSteering()
  endpoints.onReset(() => steering.reset())
  const speechCloud: Platform = { endpoints, tokens, steering }
  registerTokens(endpoints, tokens)
  registerCatalogue(endpoints)
  registerTranslation(speechCloud)
  registerDetection(speechCloud)
  registerSpeech(speechCloud)
  registerAssist(speechCloud)

  return {
    /** Steers the next requests of a service: `reply('textTrans', { frames: 0 })` lets one go unanswered. */
    reply: steering.next.bind(steering),
    /** Keeps the last frame of the next answer back until the test lets it go. */
    hold: steering.hold.bind(steering),
    /** The requests that reached a service, with what was sent back. */
    requests: steering.requests.bind(steering),
    /** Lets all tokens of signed-out users run out. */
    expireTokens: () => tokens.expireAll(),
  }
}
