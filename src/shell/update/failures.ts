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

export const timedOut = () => new DownloadFailure('TIMEOUT', '下载超时，请检查网络连接后重试')

const networkErrors: Readonly<Record<string, () => DownloadFailure>> = {
  ENOTFOUND: () => new DownloadFailure('NETWORK_ERROR', '无法连接到服务器，请检查网络连接'),
  ETIMEDOUT: timedOut,
  ECONNRESET: () => new DownloadFailure('CONNECTION_RESET', '网络连接中断，请重试'),
  ECONNREFUSED: () => new DownloadFailure('CONNECTION_REFUSED', '服务器拒绝连接'),
}

export function mapNetworkError(error: unknown): DownloadError {
  const { code, message } = error as NodeJS.ErrnoException
  const failure = error instanceof DownloadFailure ? error : networkErrors[code ?? '']?.()
  if (failure) return { code: failure.code, message: failure.message }
  return { code: 'DOWNLOAD_ERROR', message: message || '下载失败，请重试' }
}
