/** What both microphones hear while the recorder runs: each its own voice of the conversation, at its pace. */
import { type ConversationSide, packetAt } from '../conversation'
import { PACKET_MILLISECONDS } from '../opus.mjs'
import { steering } from './settings'

const SIDES: ConversationSide[] = ['nearEnd', 'farEnd']
const DELIVERY_MILLISECONDS = 40

interface Frame {
  audioType: ConversationSide
  /** Number of the first packet. */
  sequence: number
  data: Uint8Array
  timestampMilliseconds: number
}

export class Microphones {
  private timer: NodeJS.Timeout | undefined
  private packet = 0

  constructor(private readonly deliver: (frame: Frame) => void) {}

  /** Goes on where they ended, or at the start of the conversation. */
  open(fromStart = false) {
    this.close()
    if (fromStart) this.packet = 0
    const first = this.packet
    const begin = performance.now()
    this.timer = setInterval(() => {
      const due = first + Math.floor((performance.now() - begin) / PACKET_MILLISECONDS)
      if (due === this.packet) return
      const sequence = this.packet
      this.packet = due
      for (const side of SIDES) this.deliver(frameOf(side, sequence, due))
    }, DELIVERY_MILLISECONDS)
  }

  close() {
    clearInterval(this.timer)
    this.timer = undefined
  }
}

function frameOf(audioType: ConversationSide, sequence: number, end: number): Frame {
  const packets = Array.from({ length: end - sequence }, (_, n) =>
    packetAt(audioType, (sequence + n) * PACKET_MILLISECONDS),
  )
  const data = Uint8Array.from(Buffer.concat(packets))
  steering.note(`heard.${audioType}`, data)
  return { audioType, sequence, data, timestampMilliseconds: Date.now() }
}
