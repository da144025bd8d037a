import { setTimeout as wait } from 'node:timers/promises'

/** Milliseconds, or what is waited for. */
type Pause = number | Promise<void>

export async function pause(time?: Pause) {
  await (typeof time === 'number' ? wait(time) : time)
}

export interface Order {
  /** What passes before the answer ends. */
  late?: Pause
}

/** What tests have ordered for the next requests of each kind. */
export class Orders<Kind extends string, Steer extends Order> {
  private readonly queues = new Map<Kind, { steer: Steer; times: number }[]>()

  /** Steers the next `times` requests of a kind; `Infinity` lasts until the reset. */
  next(kind: Kind, steer: Steer, times = 1) {
    const queue = this.queues.get(kind) ?? []
    queue.push({ steer, times })
    this.queues.set(kind, queue)
  }

  /** Keeps the next answers back until the test lets them go. */
  hold(kind: Kind, steer = {} as Steer, times = 1) {
    let release = () => {}
    const late = new Promise<void>(resolve => {
      release = resolve
    })
    this.next(kind, { ...steer, late }, times)
    return release
  }

  take(kind: Kind) {
    const queue = this.queues.get(kind)
    const first = queue?.[0]
    if (!queue || !first) return {} as Steer
    first.times -= 1
    if (first.times <= 0) queue.shift()
    return first.steer
  }

  reset() {
    this.queues.clear()
  }
}
