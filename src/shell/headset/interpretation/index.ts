/*
 * Builds the interpretation service on the first request and keeps it in a module variable, so
 * later callers share that instance. Headset, sockets, encoder and log files are passed in here.
 */
import { app } from 'electron'
import { buildEnv } from '@/common/build-env'
import { LogFile } from '../../log-file'
import { openSocket } from '../../socket'
import { system } from '../../system'
import { getHeadsetService } from '../earbuds/headset'
import { AiSimultaneousInterpretationService } from './service'
import { createNativeOpusEncoder } from './sound/audio-codec'

const LOG_FOLDER = 'ai-simultaneous-interpretation-logs'

let service: AiSimultaneousInterpretationService | undefined

/** The one service of the application. */
export function getAiSimultaneousInterpretationService() {
  // The constructor runs only while the variable is undefined; if it throws, nothing is stored and
  // the next call tries again.
  service ??= new AiSimultaneousInterpretationService({
    headset: getHeadsetService(),
    openSocket,
    createOpusEncoder: createNativeOpusEncoder,
    createLogFile: suffix =>
      new LogFile({ folder: LOG_FOLDER, prefix: 'ws', suffix, extension: 'log' }),
    application: {
      mode: buildEnv.APP_MODE,
      appVersion: app.getVersion(),
      platform: system,
      arch: process.arch,
    },
  })
  return service
}
