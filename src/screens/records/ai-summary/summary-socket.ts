import { socketAddress } from '@/common/speech-cloud-config'

export interface AiSummaryServerFrame {
  /** In capitals. */
  type: string
  data: Record<string, unknown>
}

interface SummarySocketOptions {
  /** A path that the service has given out. */
  wsPath: string
  onOpen: () => void
  onFrame: (frame: AiSummaryServerFrame) => void
  /** A message came that is no frame. */
  onUnreadable: () => void
  onError: () => void
  onClose: () => void
}

/** The connection over which one summary is written. Nothing arrives from it once it has been closed. */
export class SummarySocket {
  private readonly socket: WebSocket

  constructor(options: SummarySocketOptions) {
    const path = options.wsPath.replace(/^\/*/, '')
    const socket = new WebSocket(socketAddress('API_WS_BASE_URL', `/${path}`))
    // Read at once, frames keep their order and the last one comes before the end.
    socket.binaryType = 'arraybuffer'
    socket.onopen = options.onOpen
    socket.onerror = options.onError
    socket.onclose = options.onClose
    socket.onmessage = ({ data }) => {
      const frame = parseMessage(data)
      if (frame) options.onFrame(frame)
      else options.onUnreadable()
    }
    this.socket = socket
  }

  send(frame: object) {
    this.socket.send(JSON.stringify(frame))
  }

  /** Tells the service that the summary is no longer wanted. */
  cancel() {
    if (this.socket.readyState !== WebSocket.OPEN) return
    this.send({ type: 'STOP', reason: 'user_cancel' })
  }

  close() {
    const { socket } = this
    socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null
    socket.close(1000)
  }
}

function parseMessage(data: unknown): AiSummaryServerFrame | undefined {
  try {
    const text = data instanceof ArrayBuffer ? new TextDecoder().decode(data) : String(data)
    const frame = JSON.parse(text)
    if (typeof frame !== 'object' || frame === null) return undefined
    return { type: String(frame.type).toUpperCase(), data: Object(frame.data) }
  } catch {
    return undefined
  }
}
