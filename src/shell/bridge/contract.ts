/**
 * Every operation between the pages and the shell, once. The bridge script builds `desktopBridge`
 * from this table, the shell serves it, and both sides are checked against it.
 */
import {
  type Bridge,
  command,
  event,
  feed,
  local,
  packed,
  request,
  send,
  unserved,
} from './operations'
import type {
  AiSimulCommandResult,
  AiSimulEndReason,
  AiSimulFloatingOptions,
  AiSimulLanguageUpdate,
  AiSimulListening,
  AiSimulSessionEvent,
  AiSimulSnapshot,
  AiSimulStartOptions,
} from './types/ai-simul'
import type {
  HeadsetCapabilities,
  HeadsetDataFrame,
  HeadsetDevice,
  HeadsetDeviceInfo,
  HeadsetEvent,
  HeadsetPlayerFeedOptions,
  HeadsetPlayerOptions,
  HeadsetRecorderPauseOptions,
  HeadsetRecorderResumeOptions,
  HeadsetRecorderStartOptions,
  HeadsetSideSoundState,
  HeadsetSnapshot,
  HeadsetSoundSwitchState,
  HeadsetWorkState,
} from './types/headset'
import type {
  TazuAnswerStart,
  TazuError,
  TazuIpcResult,
  TazuLanguage,
  TazuRecorderStatus,
  TazuStartOptions,
  TazuTranscript,
} from './types/instant-answer'
import type {
  FloatingBallMenuState,
  ShortcutAction,
  ShortcutConfig,
  ShortcutRegistrationStatus,
  ShortcutSaveResult,
} from './types/quick-access'
import type {
  AudioDevices,
  AudioRecordType,
  ParagraphSnapshot,
  ParagraphsUpdate,
  RecorderError,
  RecorderParams,
  RecorderResult,
  RecorderStartOptions,
  RecorderStatus,
  RecordIdAssignedEvent,
  SiCaption,
  SiFormConfig,
  SimultaneousStatus,
  SiRuntimeState,
  SiState,
  SiSubtitleConfig,
} from './types/realtime'
import type {
  CaptureOptions,
  OverlayInitPayload,
  PinCreateResult,
  PinMenuAction,
  PinMenuState,
  PinPayload,
  PinSaveResult,
  ScreenshotConfig,
  ScreenshotStartResult,
  ScreenshotTranslateRequest,
  ScreenshotTranslateResult,
  SubmenuPlacement,
} from './types/screenshot'
import type { AppLanguage, ChannelInfo, Point, Rectangle, Size } from './types/shared'
import type {
  LangSelectionSnapshot,
  TextContentSnapshot,
  TranRecordSnapshot,
  UserSnapshot,
} from './types/text-translate'
import type {
  DownloadError,
  DownloadProgress,
  DownloadRequest,
  DownloadResult,
  DownloadStatus,
} from './types/update'

export type * from './types/ai-simul'
export type * from './types/headset'
export type * from './types/instant-answer'
export type * from './types/quick-access'
export type * from './types/realtime'
export type * from './types/screenshot'
export type * from './types/shared'
export type * from './types/text-translate'
export type * from './types/update'

/** What asks to end: the main window or the whole application. */
export type ActiveTaskCloseIntent = 'window' | 'app'

export const contract = {
  /** Acts on the main window, whichever window calls. */
  window: {
    minimize: send(),
    maximize: send(),
    close: send(),
    isMaximized: request<() => boolean>(),
    onMaximizedChange: event<boolean>(),
    isMouseInside: unserved(),
    onMouseEnter: event(),
    onMouseLeave: event(),
  },

  shell: {
    openExternal: send<[url: string]>(),
  },

  /** The system the application runs as: "win32", "darwin", "linux" … */
  platform: local<string>(),
  versions: local<{ node: string; chrome: string; electron: string }>(),

  app: {
    getArch: local<() => string>(),
    getVersion: request<() => string>(),
    getSystemLocale: request<() => string>(),
    getMachineId: request<() => string | null>(),
    fetchBinary: request<(url: string) => Uint8Array>(),
    /** A file did not come whole, or could not be written. */
    onDownloadFailed: event(),
    focusMainWindow: send(),
    getChannelCode: request<() => ChannelInfo>(),
  },

  lang: {
    /** Answers whether the language is kept for the next start. */
    updateLang: request<(language: AppLanguage) => boolean>(),
    onLangChanged: event<AppLanguage>(),
    getCurrentLang: request<() => AppLanguage | null>(),
  },

  update: {
    startDownload: packed(
      request<(download: DownloadRequest) => void>({ from: 'main' }),
      (url: string, fileName?: string) => ({ url, fileName }),
    ),
    cancelDownload: send({ from: 'main' }),
    installUpdate: request<() => void>({ from: 'main' }),
    getDownloadStatus: request<() => DownloadStatus>({ from: 'main' }),
    resetDownloadStatus: request<() => void>({ from: 'main' }),
    onProgress: event<DownloadProgress>(),
    onComplete: event<DownloadResult>(),
    onError: event<DownloadError>(),
    removeAllListeners: local<() => void>(),
  },

  /** The state that the main window and the floating subtitle window share. */
  si: {
    openFloating: send<[payload?: Pick<SiState, 'subtitle' | 'caption'>]>(),
    closeFloating: send(),
    minimizeFloating: send(),
    setLocked: send<[locked: boolean]>(),
    restoreMainWindow: send(),
    navigateMainWindow: send<[target: { path: string }]>(),
    updateSubtitle: send<[subtitle: SiSubtitleConfig]>(),
    updateCaption: send<[caption: SiCaption]>(),
    updateRuntime: send<[runtime: SiRuntimeState]>(),
    updateForm: send<[form: SiFormConfig]>(),
    getState: request<() => SiState>(),
    onInitPayload: event<SiState>(),
    onSubtitleChange: event<SiSubtitleConfig>(),
    onCaptionChange: event<SiCaption>(),
    onRuntimeChange: event<SiRuntimeState>(),
    onFormChange: event<SiFormConfig>(),
    onNavigateMainWindow: event<{ path: string }>(),
    onMouseInsideChange: feed<boolean>(),
  },

  shortcut: {
    getConfig: request<() => ShortcutConfig>(),
    saveConfig: request<(config: ShortcutConfig) => ShortcutSaveResult>({ from: 'main' }),
    resetConfig: request<() => ShortcutSaveResult>({ from: 'main' }),
    getRegistrationStatus: request<() => ShortcutRegistrationStatus>(),
    /** Lets go of the registered combinations while a new one is typed. */
    setRecording: send<[isRecording: boolean]>({ from: 'main' }),
    onRegistrationResult: event<ShortcutRegistrationStatus>(),
    onOpenSi: feed({ from: 'main' }),
  },

  headset: {
    getCapabilities: command<() => HeadsetCapabilities>(),
    getSnapshot: command<() => HeadsetSnapshot>(),
    initialize: command<() => string>(),
    refresh: command<() => HeadsetDevice[]>(),
    connect: command<(deviceId?: string) => HeadsetDevice>(),
    disconnect: command<() => void>(),
    getDeviceInfo: command<() => HeadsetDeviceInfo>(),
    getSystemInfo: command<() => HeadsetDeviceInfo>(),
    getVersion: command<() => HeadsetDeviceInfo>(),
    getBattery: command<() => HeadsetDeviceInfo>(),
    getDeviceState: command<() => HeadsetDeviceInfo>(),
    getWorkState: command<() => HeadsetWorkState>(),
    setOriginalSoundEnabled: command<(enabled: boolean) => void>(),
    setTranslatedSoundEnabled: command<(enabled: boolean) => void>(),
    getSoundSwitchState: command<() => HeadsetSoundSwitchState>(),
    setOriginalSideSoundState: command<(state: HeadsetSideSoundState) => void>(),
    getOriginalSideSoundState: command<() => HeadsetSideSoundState>(),
    recorder: {
      start: command<(options: HeadsetRecorderStartOptions) => void>(),
      pause: command<(options: HeadsetRecorderPauseOptions) => void>(),
      resume: command<(options: HeadsetRecorderResumeOptions) => void>(),
      stop: command<(sessionId: string) => void>(),
    },
    player: {
      start: command<(options: HeadsetPlayerOptions) => void>(),
      feed: command<(options: HeadsetPlayerFeedOptions) => void>(),
      stop: command<(options: HeadsetPlayerOptions) => void>(),
      stopAll: command<(sessionId: string) => void>(),
    },
    onEvent: event<HeadsetEvent>(),
    onData: feed<HeadsetDataFrame>(),
  },

  aiSimultaneousInterpretation: {
    downloadLanguageConfig: request<(url: string) => Uint8Array>(),
    start: request<(options: AiSimulStartOptions) => AiSimulCommandResult>(),
    pause: request<(cause?: 'user' | 'networkError') => AiSimulCommandResult>(),
    resume: request<() => AiSimulCommandResult>(),
    stop: request<(reason?: AiSimulEndReason) => AiSimulCommandResult>(),
    updateLanguage: request<(update: AiSimulLanguageUpdate) => AiSimulCommandResult>(),
    updateListening: request<(listening: AiSimulListening) => AiSimulCommandResult>(),
    getSnapshot: request<() => AiSimulSnapshot>(),
    openFloatingWindow: request<(options: AiSimulFloatingOptions) => AiSimulCommandResult>(),
    updateFloatingDisplay: request<(options: AiSimulFloatingOptions) => void>(),
    closeFloatingWindow:
      request<(options?: { restoreMainWindow: boolean }) => AiSimulCommandResult>(),
    openListeningSettings: request<() => void>(),
    onEvent: feed<AiSimulSessionEvent>(),
  },

  recorder: {
    start: request<(options: RecorderStartOptions) => RecorderResult>(),
    pause: send(),
    resume: send(),
    stop: request<() => void>(),
    /** For a page that begins while a recording goes on, as is the next. */
    getStatus: request<() => RecorderStatus>(),
    getParagraphs: request<() => ParagraphSnapshot>(),
    /** What has last gone wrong, while it still keeps the words from coming. */
    getError: request<() => RecorderError | undefined>(),
    updateParams: send<[params: RecorderParams]>(),
    /** Answers with a refusal when the recording goes on with what it had. */
    switchAudioSource:
      request<(source: { recordType: AudioRecordType; inputDevice?: string }) => RecorderResult>(),
    switchLanguage: send<[languages: { sourceLang: string; targetLang: string }]>(),
    /** Whether there is a module that captures sound; without it the permission is unknown. */
    isAvailable: request<() => boolean>(),
    getDevices: request<() => AudioDevices>(),
    /** 0 to 3; 3 means granted. */
    checkPermission: request<() => number>(),
    requestPermission: request<() => boolean>(),
    openMicPrivacySetting: send(),
    checkDriver: request<() => { installed: boolean; needUpdate: boolean }>(),
    installDriver: request<() => RecorderResult>(),
    onStatusChange: event<{ status: RecorderStatus }>(),
    onError: event<RecorderError>(),
    onParagraphsUpdate: event<ParagraphsUpdate>(),
    onRecordIdAssigned: event<RecordIdAssignedEvent>(),
    /** The service has the whole record. */
    onRecordSaved: event<{ recordId: string }>(),
    onCaptionReceived: event<SiCaption>(),
    onVolume: event<{ inDb: number; outDb: number; recordType: AudioRecordType }>(),
  },

  tazu: {
    start: request<(options: TazuStartOptions) => TazuIpcResult>(),
    stop: request<() => TazuIpcResult>(),
    pause: request<() => TazuIpcResult>(),
    resume: request<() => TazuIpcResult>(),
    log: request<(entry: { event: string; details?: Record<string, unknown> }) => TazuIpcResult>(),
    cancelAnswer: request<(answer: { qaId: string; reason: string }) => TazuIpcResult>(),
    changeLanguage: request<(choice: { language: TazuLanguage }) => TazuIpcResult>(),
    sessionContext: {
      create: unserved<[context?: unknown]>(),
      query: unserved<[context?: unknown]>(),
      confirm: unserved<[context?: unknown]>(),
    },
    onStatusChanged: event<TazuRecorderStatus>(),
    onSessionStarted: event<{ sessionId: string }>(),
    onAsrPartial: event<TazuTranscript>(),
    onTranscription: event<TazuTranscript>(),
    onAnswerStart: event<TazuAnswerStart>(),
    onAnswerChunk: event<{ qaId: string; delta: string }>(),
    onAnswerDone: event<{ qaId: string; answer: string }>(),
    onAnswerCancelled: event<{ qaId: string; reason: string }>(),
    onSessionEnded: event<{ sessionId: string }>(),
    onError: event<TazuError>(),
  },

  /** Asks the main window's page before a close ends a live task. */
  activeTask: {
    onCloseRequest: feed<ActiveTaskCloseIntent>({ from: 'main' }),
    /** Nothing keeps the close back any more: the tasks are ending, and `allowClose` follows. */
    confirmClose: send({ from: 'main' }),
    allowClose: send({ from: 'main' }),
    cancelClose: send({ from: 'main' }),
  },

  screenshot: {
    start: request<() => ScreenshotStartResult>(),
    close: send(),
    claimSelection: send<[displayId: number]>(),
    requestInit: send<[displayId: number]>(),
    overlayReady: send<[displayId: number]>(),
    hideMainForCapture: request<(options?: CaptureOptions) => { ok: boolean }>(),
    getConfig: request<() => ScreenshotConfig>(),
    saveConfig: request<(config: ScreenshotConfig) => { ok: boolean }>(),
    translate: request<(options: ScreenshotTranslateRequest) => ScreenshotTranslateResult>(),
    cancelTranslate: send<[requestId: string]>(),
    onStarted: event<OverlayInitPayload>(),
    onRequestStart: feed<CaptureOptions | undefined>({ from: 'main' }),
  },

  /** The tray menu on macOS, the floating ball on Windows. */
  tray: {
    onNavigateTo: feed<string>({ from: 'main' }),
    setSimultaneousStatus: send<[status: SimultaneousStatus]>({ from: 'main' }),
    setEnterpriseAccount: send<[isEnterprise: boolean]>({ from: 'main' }),
  },

  floatingBall: {
    openPanel: send(),
    closePanel: send(),
    invoke: send<[action: ShortcutAction]>(),
    navigate: send<[path: string]>(),
    setEnabled: send<[enabled: boolean]>(),
    getEnabled: request<() => boolean>(),
    getMenuState: request<() => FloatingBallMenuState>(),
    savePosition: send<[position: Point]>(),
    dragStart: send(),
    dragMove: send<[offset: { dx: number; dy: number }]>(),
    dragEnd: send(),
    onEnabledChanged: event<boolean>(),
    onMenuStateChanged: event<FloatingBallMenuState>(),
  },

  pin: {
    create: request<(payload: PinPayload) => PinCreateResult>(),
    close: send<[id: string]>(),
    closeAll: send(),
    getCount: request<() => { count: number }>(),
    saveImage: request<(image: { dataUrl: string; defaultName?: string }) => PinSaveResult>(),
    showMenu: packed(
      send<[menu: { pinId: string } & Point]>(),
      (pinId: string, x: number, y: number) => ({ pinId, x, y }),
    ),
    copyImage: packed(request<(image: { dataUrl: string }) => void>(), (dataUrl: string) => ({
      dataUrl,
    })),
    resize: packed(
      send<[pin: { id: string } & Size]>(),
      (id: string, width: number, height: number) => ({ id, width, height }),
    ),
    move: packed(
      send<[pin: { id: string; deltaX: number; deltaY: number }]>(),
      (id: string, deltaX: number, deltaY: number) => ({ id, deltaX, deltaY }),
    ),
    onInitPayload: feed<{ id: string; payload: PinPayload }>(),
    onShowingChanged: event<{ showing: PinPayload['showing'] }>(),
    onCountChanged: event<{ count: number }>(),
    menu: {
      ready: packed(send<[menu: { pinId: string }]>(), (pinId: string) => ({ pinId })),
      onInitData: event<PinMenuState>(),
      action: packed(
        send<[choice: { pinId: string; action: PinMenuAction }]>(),
        (pinId: string, action: PinMenuAction) => ({ pinId, action }),
      ),
      close: send(),
      queryEdge: packed(
        request<(submenu: { anchorRect: Rectangle; menuSize: Size }) => SubmenuPlacement | null>(),
        (anchorRect: Rectangle, menuSize: Size) => ({ anchorRect, menuSize }),
      ),
    },
  },

  /** The popup window and the state that it shares with the main window. */
  textTranslate: {
    show: send(),
    hide: send(),
    updateHeight: send<[height: number]>(),
    getLangSelection: request<() => LangSelectionSnapshot | null>(),
    getTextContent: request<() => TextContentSnapshot | null>(),
    getTranRecord: request<() => TranRecordSnapshot | null>(),
    getUser: request<() => UserSnapshot | null>(),
    updateLangSelection: send<[snapshot: LangSelectionSnapshot]>(),
    updateTextContent: send<[snapshot: TextContentSnapshot]>(),
    updateTranRecord: send<[snapshot: TranRecordSnapshot]>(),
    updateUser: send<[snapshot: UserSnapshot]>({ from: 'main' }),
    onLangSelectionChange: event<LangSelectionSnapshot>(),
    onTextContentChange: event<TextContentSnapshot>(),
    onTranRecordChange: event<TranRecordSnapshot>(),
    onUserChange: event<UserSnapshot>(),
    triggerLogin: send(),
  },

  auth: {
    onShowLoginDialog: feed({ from: 'main' }),
  },
}

/** `desktopBridge`, the object through which every page reaches the shell. */
export type DesktopBridge = Bridge<typeof contract>

declare global {
  /** Absent in a plain browser. */
  var desktopBridge: DesktopBridge | undefined
}
