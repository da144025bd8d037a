/** The sound that the earbuds and the interpretation service speak: Opus frames of 20 ms, 16 kHz mono. */

export const OPUS_FRAME_BYTES = 40
export const OPUS_FRAME_DURATION_MS = 20

/** Sound travels to the service in packets of this many frames. */
export const WS_PACKET_FRAMES = 8
export const WS_PACKET_BYTES = OPUS_FRAME_BYTES * WS_PACKET_FRAMES
export const WS_PACKET_DURATION_MS = OPUS_FRAME_DURATION_MS * WS_PACKET_FRAMES

const SILENCE_OPUS_FRAME = Buffer.alloc(OPUS_FRAME_BYTES)
SILENCE_OPUS_FRAME.write('4b411e06e379c512f7bc', 'hex')

export const SILENCE_AUDIO_PACKET: Uint8Array = Buffer.concat(
  Array.from({ length: WS_PACKET_FRAMES }, () => SILENCE_OPUS_FRAME),
)
