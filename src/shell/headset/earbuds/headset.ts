import { loadNativeModule } from '../../native-modules'
import { system } from '../../system'
import { HEADSET_SDK } from './headset-sdk'
import { HeadsetService } from './headset-service'

let service: HeadsetService | undefined

/** The one service of the application. Creating it loads nothing. */
export function getHeadsetService() {
  service ??= new HeadsetService(system, () => loadNativeModule(HEADSET_SDK))
  return service
}
