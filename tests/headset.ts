/** Steers the earbuds in a running application, and tells what they heard and played. */
import type { ConversationSide } from '../native/stand-ins/conversation'
import type { HeadsetSettings } from '../native/stand-ins/headset/settings'
import { standInOf } from './stand-in'

export function headsetOf({ standIns }: { standIns: string }) {
  const { notes, set, calls } = standInOf<HeadsetSettings>(standIns, 'headset')
  return {
    /** They notice it within a moment; what isn't named goes back to its default: in reach and in a call. */
    set,
    calls,
    /** What a side's microphone has picked up, in packets of 40 bytes for 20 ms. */
    heard: (side: ConversationSide) => notes(`heard.${side}`),
    /** What was played to a side, likewise; `decodeSpeech` makes it samples. */
    played: (side: ConversationSide) => notes(`played.${side}`),
  }
}
