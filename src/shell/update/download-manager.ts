import { rmSync } from 'node:fs'
import { join, posix } from 'node:path'
import { app, type BrowserWindow, shell } from 'electron'
import { createQueue } from '@/common/queue'
import type {
  DownloadError,
  DownloadProgress,
  DownloadRequest,
  DownloadResult,
  DownloadStatus,
} from '../bridge/contract'
import { serve } from '../bridge/serve'
import { requestAppQuit } from '../close-protocol'
import { isMac, isWindows } from '../system'
import { sendTo } from '../windows'
import { parseDownloadAddress } from './address'
import { DownloadFailure, mapNetworkError } from './failures'
import { checkInstallerFile } from './installer'
import { cleanupOldTempFile, safeUnlink } from './old-file'
import { verifyInstaller } from './signature'
import { downloadFile } from './transfer'

/** Lets the installer appear before the application goes. */
const QUIT_DELAY = 1500

interface DownloadContext {
  filePath: string
  controller: AbortController
}

/** A download begins when no earlier one touches its file any more: it may want the same name. */
const inTurn = createQueue()

/** Downloads the installer of an update for the main window's page and opens it. */
export class DownloadManager {
  private currentDownload: DownloadContext | undefined
  private downloadStatus: DownloadStatus = { state: 'idle' }
  private installation: Promise<void> | undefined

  constructor(private readonly win: BrowserWindow) {}

  registerIPC() {
    serve('update', {
      startDownload: request => this.startDownload(request),
      cancelDownload: () => this.cancelDownload(),
      installUpdate: () => this.installUpdate(),
      getDownloadStatus: () => this.downloadStatus,
      resetDownloadStatus: () => {
        this.downloadStatus = { state: 'idle' }
      },
    })
  }

  /** Settles when the download has ended. */
  async startDownload({ url, fileName }: DownloadRequest) {
    try {
      const address = parseDownloadAddress(url)
      if (this.currentDownload) {
        throw new DownloadFailure('DOWNLOAD_IN_PROGRESS', 'Download already in progress')
      }
      await this.run(address, fileNameOf(address, fileName))
    } catch (error) {
      const failure = mapNetworkError(error)
      // A cancelled download was reported at once.
      if (failure.code !== 'CANCELLED') this.fail(failure)
      throw error
    }
  }

  private async run(address: URL, fileName: string) {
    const filePath = join(app.getPath('temp'), fileName)
    const download = { filePath, controller: new AbortController() }
    this.currentDownload = download
    this.downloadStatus = { state: 'downloading' }
    try {
      const fileSize = await inTurn(() => this.transfer(address, download))
      this.complete({ filePath, fileSize, fileName })
    } finally {
      if (this.currentDownload === download) this.currentDownload = undefined
    }
  }

  private async transfer(address: URL, { filePath, controller }: DownloadContext) {
    controller.signal.throwIfAborted()
    await cleanupOldTempFile(filePath)
    const onProgress = (progress: DownloadProgress) => {
      if (controller.signal.aborted) return
      this.downloadStatus = { state: 'downloading', progress }
      sendTo(this.win, 'update.onProgress', progress)
    }
    try {
      return await downloadFile(address, filePath, { controller, onProgress })
    } catch (error) {
      await safeUnlink(filePath)
      throw error
    }
  }

  private complete(result: DownloadResult) {
    this.downloadStatus = { state: 'completed', result }
    sendTo(this.win, 'update.onComplete', result)
  }

  private fail(error: DownloadError) {
    this.downloadStatus = { state: 'error', error }
    sendTo(this.win, 'update.onError', error)
  }

  cancelDownload() {
    const failure = new DownloadFailure('CANCELLED', 'Download cancelled by user')
    if (this.end(failure)) this.fail(mapNetworkError(failure))
  }

  /** Gives a running download up without a word, when its window or the application ends. */
  cleanup() {
    const download = this.end(new DownloadFailure('CANCELLED', 'Download cancelled'))
    if (!download) return
    try {
      // The process may be gone before anything later runs.
      rmSync(download.filePath, { force: true })
    } catch (error) {
      console.error(`Failed to delete file ${download.filePath}:`, error)
    }
  }

  private end(reason: DownloadFailure) {
    const download = this.currentDownload
    this.currentDownload = undefined
    download?.controller.abort(reason)
    return download
  }

  /** A second click, also one before the application quits, opens no second installer. */
  installUpdate() {
    this.installation ??= this.install().catch(error => {
      this.installation = undefined
      throw error
    })
    return this.installation
  }

  private async install() {
    const status = this.downloadStatus
    if (status.state !== 'completed') throw new Error('No completed download to install')
    const { filePath } = status.result
    const check = checkInstallerFile(status.result).then(() => verifyInstaller(filePath))
    await check.catch(error => {
      // Unless another program holds it at the moment, it has to be downloaded again.
      if (!error.code && this.downloadStatus === status) this.fail(mapNetworkError(error))
      throw error
    })
    if (!isWindows && !isMac) return

    // A new download may have put another file there meanwhile.
    if (this.downloadStatus !== status) throw new Error('No completed download to install')
    const problem = await shell.openPath(filePath)
    if (problem) throw new Error(problem)
    setTimeout(() => {
      this.installation = undefined
      requestAppQuit()
    }, QUIT_DELAY)
  }
}

/** Only the last part of a name counts, so that the file lies in the temporary folder itself. */
function fileNameOf({ pathname }: URL, given?: string) {
  const name = posix.basename((given || pathname).replaceAll('\\', '/'))
  return name === '' || name === '.' || name === '..' ? 'update.exe' : name
}
