/** The part of the x11 package that the desktop code uses; the package brings no types. */
export interface XEvent {
  name: string
  wid: number
  parent: number
  atom: number
  width: number
  height: number
  overrideRedirect: boolean | number
  keycode: number
  /** The modifiers and mouse buttons that are held. */
  buttons: number
  /** For news of a window's shape, which name the window otherwise than all other events. */
  window: number
  shaped: number
}

export type Callback<T> = (error: Error | null, result: T) => void

export interface XClient {
  display: { resource_mask: number }
  on(event: 'event', listener: (event: XEvent) => void): void
  on(event: 'error', listener: (error: Error) => void): void
  require(extension: 'shape', callback: Callback<ShapeExtension>): void
  require(extension: 'res', callback: Callback<ResourceExtension>): void
  require(extension: 'xinerama', callback: Callback<XineramaExtension>): void
  InternAtom(onlyIfExists: boolean, name: string, callback: Callback<number>): void
  ChangeWindowAttributes(
    window: number,
    values: { eventMask?: number; overrideRedirect?: boolean },
  ): void
  ChangeProperty(
    mode: 0,
    window: number,
    name: number,
    type: number,
    format: 8 | 32,
    data: number[],
  ): void
  GetProperty(
    remove: 0,
    window: number,
    name: number,
    type: 0,
    offset: 0,
    length: number,
    callback: Callback<{ data: Buffer }>,
  ): void
  SendClientMessage(
    destination: number,
    window: number,
    type: number,
    format: 32,
    data: number[],
  ): void
  SendEvent(destination: number, propagate: 0, mask: number, event: object): void
  MapWindow(window: number): void
  UnmapWindow(window: number): void
  ReparentWindow(window: number, parent: number, x: number, y: number): void
  ConfigureWindow(
    window: number,
    values: { x?: number; y?: number; width?: number; height?: number; stackMode?: number },
  ): void
  GetGeometry(window: number, callback: Callback<{ width: number; height: number }>): void
  TranslateCoordinates(
    from: number,
    to: number,
    x: number,
    y: number,
    callback: Callback<{ destX: number; destY: number }>,
  ): void
  GetImage(
    format: number,
    window: number,
    x: number,
    y: number,
    width: number,
    height: number,
    planes: number,
    callback: Callback<{ data: Buffer }>,
  ): void
  GetKeyboardMapping(first: number, count: number, callback: Callback<number[][]>): void
  GrabKey(
    window: number,
    ownerEvents: 0,
    modifiers: number,
    key: number,
    pointerMode: number,
    keyboardMode: number,
  ): void
  UngrabKey(window: number, key: number, modifiers: number): void
  SetInputFocus(window: number, revertTo: number): void
  QueryPointer(window: number, callback: Callback<{ rootX: number; rootY: number }>): void
}

export interface ShapeExtension {
  Kind: { Bounding: number; Input: number }
  Op: { Set: number }
  SelectInput(window: number, on: 1): void
  Rectangles(
    operation: number,
    kind: number,
    window: number,
    x: number,
    y: number,
    rectangles: [x: number, y: number, width: number, height: number][],
  ): void
  /** Bitmap 0 takes the shape away. */
  Mask(operation: number, kind: number, window: number, x: number, y: number, bitmap: number): void
}

export interface ResourceExtension {
  ClientIdMask: { LocalClientPID: number }
  QueryClientIds(
    clients: { client: number; mask: number }[],
    callback: Callback<{ value: number[] }[]>,
  ): void
}

interface XineramaExtension {
  QueryScreens(callback: Callback<{ x: number; y: number; width: number; height: number }[]>): void
}

export interface X11 {
  createClient(callback: Callback<{ client: XClient; screen: { root: number }[] }>): XClient
  eventMask: Record<
    'PropertyChange' | 'StructureNotify' | 'SubstructureNotify' | 'SubstructureRedirect',
    number
  >
}
