/** An interpretation over the earbuds, driven from a page through the bridge alone. */
import type { Page } from 'playwright-core'
import type {
  AiSimulCommandResult,
  AiSimulSessionEvent,
  AiSimulStartOptions,
} from '../src/shell/bridge/contract'

interface Login {
  userid: string
  session: string
}

/**
 * `change` comes last and replaces whole entries: a `voice` given there must be complete, as it
 * isn't merged with the one here.
 */
export const conversationOptions = (
  { userid, session }: Login,
  change: Partial<AiSimulStartOptions> = {},
): AiSimulStartOptions => ({
  sourceLang: 'en-US',
  targetLang: 'cmn-Hans-CN',
  domain: 'general',
  durationLimitMs: 60 * 60 * 1000,
  login: { uid: userid, session },
  listening: { self: 'bilingual', peer: 'bilingual' },
  voice: {
    roleReplicationEnabled: false,
    sourceLanguage: { voiceName: 'john', speed: 50 },
    targetLanguage: { voiceName: '', speed: 50 },
  },
  greeting: { enabled: false },
  ...change,
})

export const connectHeadset = (page: Page) =>
  page.evaluate(async () => {
    const { headset } = desktopBridge!
    await headset.initialize()
    const [device] = await headset.refresh()
    // Takes the first device found. With none, `connect` is called with undefined.
    await headset.connect(device?.deviceId)
  })

declare global {
  // Has to be `var`: `let` and `const` don't become properties of `globalThis`.
  var sessionEvents: AiSimulSessionEvent[]
}

/** Sends a page's commands, and keeps what the session tells it. */
export async function followSession(page: Page) {
  await page.evaluate(() => {
    // Lives in the page, so a reload empties it and ends the listening. Call `followSession` again
    // to get events after that.
    globalThis.sessionEvents = []
    desktopBridge!.aiSimultaneousInterpretation.onEvent(event => void sessionEvents.push(event))
  })
  return {
    // Gives a copy of what has arrived so far, so ask again for later events.
    events: () => page.evaluate(() => sessionEvents),
    snapshot: () => page.evaluate(() => desktopBridge!.aiSimultaneousInterpretation.getSnapshot()),
    start: (options: AiSimulStartOptions) =>
      page.evaluate(options => desktopBridge!.aiSimultaneousInterpretation.start(options), options),
    // The command is also the name of the bridge's method, so only those without arguments fit
    // here.
    send: (command: 'pause' | 'resume' | 'stop'): Promise<AiSimulCommandResult> =>
      page.evaluate(command => desktopBridge!.aiSimultaneousInterpretation[command](), command),
  }
}
