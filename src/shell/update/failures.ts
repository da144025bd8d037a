import type { DownloadError, DownloadErrorCode } from '../bridge/contract'

/** A download that was refused, cancelled or given up, with what the page learns of it. */
export class DownloadFailure extends Error {
  override name = 'DownloadFailure'

  constructor(
    readonly code: DownloadErrorCode,
    message: string,
  ) {
    super(message)
  }
}

const timedOut = () => new DownloadFailure('TIMEOUT', '下载超时，请检查网络连接后重试')

const unreachable = () => new DownloadFailure('NETWORK_ERROR', '无法连接到服务器，请检查网络连接')
const interrupted = () => new DownloadFailure('CONNECTION_RESET', '网络连接中断，请重试')
const refused = () => new DownloadFailure('CONNECTION_REFUSED', '服务器拒绝连接')

/** By the names that the system and the browser's network have for them. */
const networkErrors: Readonly<Record<string, () => DownloadFailure>> = {
  ENOTFOUND: unreachable,
  'net::ERR_NAME_NOT_RESOLVED': unreachable,
  'net::ERR_INTERNET_DISCONNECTED': unreachable,
  ETIMEDOUT: timedOut,
  'net::ERR_TIMED_OUT': timedOut,
  'net::ERR_CONNECTION_TIMED_OUT': timedOut,
  ECONNRESET: interrupted,
  'net::ERR_CONNECTION_RESET': interrupted,
  'net::ERR_CONNECTION_CLOSED': interrupted,
  'net::ERR_CONTENT_LENGTH_MISMATCH': interrupted,
  'net::ERR_NETWORK_CHANGED': interrupted,
  ECONNREFUSED: refused,
  'net::ERR_CONNECTION_REFUSED': refused,
}

export function mapNetworkError(error: unknown): DownloadError {
  const { code, message } = error as NodeJS.ErrnoException
  const failure = error instanceof DownloadFailure ? error : networkErrors[code ?? message]?.()
  if (failure) return { code: failure.code, message: failure.message }
  return { code: 'DOWNLOAD_ERROR', message: message || '下载失败，请重试' }
}
