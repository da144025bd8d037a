import { defineStore } from 'pinia'
import { ref } from 'vue'
import type { DownloadProgress, DownloadResult, DownloadStatus } from '@/shell/bridge/contract'
import { desktopBridge } from '../../foundation/bridge'
import { useLatestOnly } from '../../foundation/latest-only'
import { useI18nMessageGlobal } from '../../foundation/locales'
import { isCanceled } from '../../foundation/request'
import { toast } from '../../foundation/toast'
import { checkVersion, type UpdateInfo } from './version-check'

export type UpgradeStep = 'check' | 'newVersion' | 'downloading' | 'completed' | 'error'

/** Kept across reloads of the page, gone with the window: one check for each window. */
const CHECKED_KEY = 'hasCheckedUpdate'

const nothingYet: DownloadProgress = { percent: 0, transferred: 0, total: 0, bytesPerSecond: 0 }

const stepOf: Readonly<Record<DownloadStatus['state'], UpgradeStep>> = {
  idle: 'check',
  downloading: 'downloading',
  completed: 'completed',
  error: 'error',
}

/**
 * The way from a version check to the installation of an update. The shell downloads, also while the
 * dialog is closed, so the step follows the shell's events.
 */
export const useUpgradeDialog = defineStore('upgradeDialog', () => {
  const { globalLocaleMsg } = useI18nMessageGlobal()
  const bridge = desktopBridge?.update
  const checks = useLatestOnly()

  const visible = ref(false)
  const step = ref<UpgradeStep>('check')
  const update = ref<UpdateInfo>()
  const progress = ref(nothingYet)
  const result = ref<DownloadResult>()
  const isChecking = ref(false)

  bridge?.onProgress(latest => {
    progress.value = latest
  })
  bridge?.onComplete(followDownload)
  bridge?.onError(followDownload)

  /** An event may tell of a download that was cancelled, or begun anew, before it came. */
  async function followDownload() {
    const status = await bridge?.getDownloadStatus()
    if (status?.state === 'completed') {
      result.value = status.result
      step.value = 'completed'
    } else if (status?.state === 'error' && status.error.code !== 'CANCELLED') {
      step.value = 'error'
    }
  }

  function endCheck() {
    checks.cancel()
    isChecking.value = false
  }

  async function checkOnStartup() {
    if (sessionStorage.getItem(CHECKED_KEY)) return
    const found = await checkVersion().catch(error => {
      console.warn('The start-up check for an update failed:', error)
    })
    // A reload is no way round a forced update, nor round a service that was out of reach.
    if (found !== undefined && found?.kind !== '2') sessionStorage.setItem(CHECKED_KEY, 'true')
    // Whoever opened the dialog meanwhile may be further already.
    if (!found || !['1', '2'].includes(found.kind) || step.value !== 'check') return
    endCheck()
    update.value = found
    await open()
    // A download that began before the page was loaded again goes on.
    if (!['downloading', 'completed'].includes(step.value)) step.value = 'newVersion'
  }

  async function check() {
    const turn = checks.begin()
    isChecking.value = true
    try {
      const found = await checkVersion({ signal: turn.signal })
      if (!turn.isLatest) return
      if (found) {
        update.value = found
        step.value = 'newVersion'
      } else if (found === null) toast.success(globalLocaleMsg('upgrade.isLatest'))
    } catch (error) {
      if (!isCanceled(error)) toast.error(globalLocaleMsg('upgrade.checkFailed'))
    }
    if (turn.isLatest) isChecking.value = false
  }

  /** Shows what the shell's download has come to; without one, the version. */
  async function open() {
    const status = await bridge?.getDownloadStatus()
    if (visible.value) return
    step.value = stepOf[status?.state ?? 'idle']
    if (status?.state === 'downloading') progress.value = status.progress ?? nothingYet
    if (status?.state === 'completed') result.value = status.result
    visible.value = true
  }

  function close() {
    endCheck()
    visible.value = false
  }

  /** Once the closed dialog has faded. */
  function rest() {
    if (!visible.value && step.value !== 'downloading') step.value = 'check'
  }

  async function download() {
    // A page that was loaded again since doesn't know it any more.
    if (!update.value) await check()
    if (!update.value) return
    const address = update.value.downloadUrl
    if (!address) return void toast.warning(globalLocaleMsg('upgrade.downloadUrlMissing'))
    if (!bridge) {
      window.open(address)
      return close()
    }
    progress.value = nothingYet
    step.value = 'downloading'
    bridge.startDownload(address).catch(error => console.error('The download ended:', error))
  }

  function cancelDownload() {
    bridge?.cancelDownload()
    void bridge?.resetDownloadStatus()
    step.value = update.value ? 'newVersion' : 'check'
  }

  async function install() {
    try {
      await bridge?.installUpdate()
    } catch (error) {
      console.error('The installer did not open:', error)
      toast.error(globalLocaleMsg('upgrade.installFailed'))
    }
  }

  /** Leaves the offer, or the failed download, which the shell then forgets too. */
  async function cancel() {
    if (step.value === 'error') await bridge?.resetDownloadStatus()
    close()
  }

  return {
    visible,
    step,
    update,
    progress,
    result,
    isChecking,
    checkOnStartup,
    check,
    open,
    close,
    rest,
    download,
    cancelDownload,
    install,
    cancel,
  }
})
