/**
 * Types for one file download: the request, its running figures, and a status whose `state`
 * decides whether progress, a result or an error comes with it.
 */
export interface DownloadRequest {
  url: string
  fileName?: string
}

export interface DownloadProgress {
  /** Whole number; 0 while the size is unknown. */
  percent: number
  transferred: number
  /** In bytes; 0 when the server announced no size. */
  total: number
  bytesPerSecond: number
}

export interface DownloadResult {
  filePath: string
  fileSize: number
  fileName: string
}

export type DownloadErrorCode =
  | 'INVALID_URL'
  | 'FORBIDDEN_URL'
  | 'DOWNLOAD_IN_PROGRESS'
  | 'NETWORK_ERROR'
  | 'TIMEOUT'
  | 'CONNECTION_RESET'
  | 'CONNECTION_REFUSED'
  | 'DOWNLOAD_ERROR'
  | 'CANCELLED'

export interface DownloadError {
  code: DownloadErrorCode
  message: string
}

/**
 * `progress` is optional, so a running download may have no figures yet.
 */
export type DownloadStatus =
  | { state: 'idle' }
  | { state: 'downloading'; progress?: DownloadProgress }
  | { state: 'completed'; result: DownloadResult }
  | { state: 'error'; error: DownloadError }
