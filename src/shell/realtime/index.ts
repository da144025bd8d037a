export { recorderStatus, registerRecorderIpc } from './recorder-bridge'
export { getRecorderService } from './recorder-service'
export { serveSubtitleRelay } from './subtitle-relay'
export { stopWithUnseenPage } from './subtitle-window'
