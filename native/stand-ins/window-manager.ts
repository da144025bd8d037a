/** Stands in for the module that finds windows on the screen, in development and tests. */
import { Steering } from './steering'

interface Area {
  x: number
  y: number
  width: number
  height: number
}

interface StandInWindow extends Area {
  id: number
  title: string
  processName: string
  children?: StandInWindow[]
}

export interface WindowSettings {
  /** Front to back, in the units of the system that the application runs as. */
  windows: StandInWindow[]
  hasPermission: boolean
  /** An operation that raises an error. */
  failing?: string
}

const steering = new Steering<WindowSettings>('windows', { windows: [], hasPermission: true })

function call<T>(operation: string, args: unknown[], answer: (settings: WindowSettings) => T): T {
  steering.noteCall(operation, args)
  const { settings } = steering
  if (settings.failing === operation) throw new Error(`${operation} failed`)
  return answer(settings)
}

const overlaps = (a: Area, b: Area) =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height

const described = ({ children: _, ...window }: StandInWindow, isTopLevel: boolean) => ({
  ...window,
  isTopLevel,
})

/** The parent comes last, so that a point beside its children still finds it. */
function family(parent: StandInWindow, depth: number): object[] {
  const children = depth > 0 ? (parent.children ?? []) : []
  return [
    ...children
      .flatMap(child => family(child, depth - 1))
      .map(child => ({ parentId: parent.id, ...child })),
    described(parent, false),
  ]
}

export default {
  getTopLevelWindows: (area: Area) =>
    call('getTopLevelWindows', [area], ({ windows }) =>
      windows.filter(window => overlaps(window, area)).map(window => described(window, true)),
    ),
  getChildWindows: (id: number, depth: number) =>
    call('getChildWindows', [id, depth], ({ windows }) => {
      const parent = windows.find(window => window.id === id)
      return parent ? family(parent, depth) : []
    }),
  checkAccessibilityPermission: () =>
    call('checkAccessibilityPermission', [], ({ hasPermission }) => hasPermission),
  requestAccessibilityPermission() {},
}
