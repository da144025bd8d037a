import { emitterOf, offered } from './not-offered'

/** The one session that all windows share; downloads are announced here. */
export const defaultSession = new (emitterOf('session'))()

export const session = offered('session', { defaultSession })
