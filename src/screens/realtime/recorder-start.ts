import { aiPlatformConfig } from '@/common/speech-cloud-config'
import type {
  AudioRecordType,
  DesktopBridge,
  RecorderError,
  SiFormConfig,
} from '@/shell/bridge/contract'
import { isMac } from '../foundation/locales'
import { buildAuth } from '../foundation/speech-cloud/service-auth'
import { hasChinese } from './languages'

type AudioSource = SiFormConfig['audioSourceConfig']

const GRANTED = 3

/** What the recorder is to capture; without a chosen microphone it takes the system's. */
export function captureOf({ system, mic, micDevice }: AudioSource) {
  const recordType: AudioRecordType = system && mic ? 3 : system ? 1 : 2
  return { recordType, inputDevice: micDevice || undefined }
}

async function isDriverMissing(recorder: DesktopBridge['recorder'], { system }: AudioSource) {
  return system && isMac() && !(await recorder.checkDriver())?.installed
}

async function isMicrophoneForbidden(recorder: DesktopBridge['recorder'], { mic }: AudioSource) {
  if (!mic || (await recorder.checkPermission()) === GRANTED) return false
  return !(await recorder.requestPermission())
}

/**
 * Starts the shell's recorder with the form as it stands; answers with what went wrong, if anything
 * did. Nothing starts when the start is no longer wanted once the user has answered the system's
 * questions.
 */
export async function startRecorder(
  recorder: DesktopBridge['recorder'],
  form: SiFormConfig,
  isWanted: () => boolean,
): Promise<RecorderError | undefined> {
  const { audioSourceConfig: source } = form
  if (!source.system && !source.mic) {
    return { code: 'NO_SOURCE_SELECTED', message: '请选择声源', cause: 'noSource' }
  }
  // Without the module the permission is unknown, and no permission would help.
  if (!(await recorder.isAvailable())) {
    return { code: 'START_FAILED', message: '录音服务未初始化', cause: 'moduleMissing' }
  }
  if (await isDriverMissing(recorder, source)) {
    return {
      code: 'DRIVER_NOT_INSTALLED',
      message: '需要安装虚拟声卡才能录制系统声音',
      cause: 'driverMissing',
    }
  }
  if (await isMicrophoneForbidden(recorder, source)) {
    return {
      code: 'MIC_PERMISSION_DENIED',
      message: '未授予麦克风权限',
      cause: 'microphoneForbidden',
    }
  }
  if (!isWanted()) return
  const { success, error, ...failure } = await recorder.start({
    ...captureOf(source),
    sourceLang: form.sourceLang,
    targetLang: form.targetLang,
    wsUrl: aiPlatformConfig.isttrans,
    auth: buildAuth(),
    autoDirection: hasChinese(form),
  })
  if (!success) return { code: 'START_FAILED', message: error || '启动录音失败', ...failure }
}
