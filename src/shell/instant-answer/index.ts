export { destroyTazuRecorderService, registerTazuIPC, stopTazuWithPage } from './tazu-bridge'
