import type { Endpoints } from '../endpoints'
import { registerAssist } from './assist'
import { registerCatalogue } from './catalogue'
import type { Platform } from './requests'
import { registerSpeech } from './speech-socket'
import { PlatformSteering } from './steering'
import { registerTokens, Tokens } from './tokens'
import { registerDetection, registerTranslation } from './translation'

/** The speech and translation platform: its token service, language catalogue and sockets. */
export function platform(endpoints: Endpoints) {
  const tokens = new Tokens(endpoints.store)
  const steering = new PlatformSteering()
  endpoints.onReset(() => steering.reset())
  const platform: Platform = { endpoints, tokens, steering }
  registerTokens(endpoints, tokens)
  registerCatalogue(endpoints)
  registerTranslation(platform)
  registerDetection(platform)
  registerSpeech(platform)
  registerAssist(platform)

  return {
    /** Steers the next requests of a service: `reply('textTrans', { frames: 0 })` lets one go unanswered. */
    reply: steering.reply.bind(steering),
    /** The requests that reached a service, with what was sent back. */
    requests: steering.requests.bind(steering),
    /** Lets all tokens of signed-out users run out. */
    expireTokens: () => tokens.expireAll(),
  }
}
