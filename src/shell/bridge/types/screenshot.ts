import type { Point, Rectangle, ServiceAuth, Size } from './shared'

export type TextChoice = 'translated' | 'original' | 'both'
export type ShownImage = 'translated' | 'original'

export interface ScreenshotConfig {
  sourceLang: string
  targetLang: string
  copyFormat: TextChoice
  enableWindowDetect: boolean
  enableChildWindowDetect: boolean
}

export interface CaptureOptions {
  /** The main window comes back after the capture although it does not have the focus. */
  restoreMainAfterCapture?: boolean
}

export type ScreenshotStartResult =
  { ok: true } | { ok: false; reason: 'already-active' | 'permission-denied' }

/** A window on the screen, in device-independent pixels of the virtual desktop. */
export interface DetectedWindow extends Rectangle {
  id: number | string
  parentId?: number | string
  title: string
  processName: string
  isTopLevel: boolean
}

export interface OverlayInitPayload {
  /** The captured display as a PNG data URL, its size in physical pixels. */
  imageDataUrl: string
  imageWidth: number
  imageHeight: number
  displayBounds: Rectangle
  scaleFactor: number
  config: ScreenshotConfig
  pinCount: number
  /** In hit-test order: the first that contains the point counts. */
  windowList: DetectedWindow[]
  hasAccessibility: boolean
}

export interface ScreenshotTranslateRequest {
  requestId: string
  imageDataUrl: string
  sourceLang: string
  targetLang: string
  auth: ServiceAuth
  wsUrl: string
}

export type ScreenshotTranslateResult =
  | { ok: true; translatedImage: string; originalText?: string; translatedText?: string }
  | { ok: false; error: string; code?: string; aborted?: boolean }

export interface PinPayload {
  translatedImage: string
  originalImage: string
  translatedText?: string
  originalText?: string
  showing: ShownImage
  bounds: Rectangle
  originalSize: Size
}

export type PinCreateResult = { ok: true; id: string } | { ok: false; reason: 'limit-reached' }
export type PinSaveResult = { ok: true; path: string } | { ok: false }

export interface PinMenuState {
  pinId: string
  showing: ShownImage
  hasOriginalText: boolean
  hasTranslatedText: boolean
  locale: string
}

export type PinMenuAction =
  | { type: 'copyImage' | 'saveImage' | 'close' }
  | { type: 'toggleShowing'; to: ShownImage }
  | { type: 'copyText'; format: TextChoice }

/** Where a submenu fits, in the menu window's coordinates. */
export interface SubmenuPlacement extends Point {
  side: 'right' | 'left'
}
