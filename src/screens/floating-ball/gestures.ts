/*
 * Turns the pointer events of one element into clicks and drags for the desktop shell. Each
 * primary press gets its own state and its own listeners on the window, which go with the release
 * or a cancel. Offsets are counted from the press, not from the last move, so a skipped one loses
 * nothing.
 */
import type { DesktopBridge } from '../foundation/bridge'

type Shell = Pick<DesktopBridge['floatingBall'], 'openPanel' | 'dragStart' | 'dragMove' | 'dragEnd'>

/** A press that moves this far on either axis is a drag, in pixels. */
const CLICK_THRESHOLD = 5

/** Tells the shell of clicks and drags; the window moves under the pointer, so screen positions count. */
export function followGestures(ball: HTMLElement, shell: Shell) {
  ball.addEventListener('pointerdown', press => {
    if (!press.isPrimary) return
    const gesture = new AbortController()
    const { signal } = gesture
    let isDragging = false
    let frame: number | undefined
    let offset = { dx: 0, dy: 0 }

    const follow = ({ screenX, screenY }: PointerEvent) => {
      offset = { dx: screenX - press.screenX, dy: screenY - press.screenY }
      return Math.max(Math.abs(offset.dx), Math.abs(offset.dy)) >= CLICK_THRESHOLD
    }
    const flush = () => {
      frame = undefined
      shell.dragMove(offset)
    }

    const move = (event: PointerEvent) => {
      const isFar = follow(event)
      if (!isDragging && !isFar) return
      if (!isDragging) shell.dragStart()
      isDragging = true
      // One frame at most is pending; further moves only replace `offset`, and the frame sends the
      // latest.
      frame ??= requestAnimationFrame(flush)
    }
    const end = (event: PointerEvent) => {
      gesture.abort()
      // A move still waiting for its frame is sent now, since the shell must not get it after
      // `dragEnd`.
      if (frame !== undefined) {
        cancelAnimationFrame(frame)
        flush()
      }
      if (isDragging) shell.dragEnd()
      else if (event.type === 'pointerup' && !follow(event)) shell.openPanel()
    }

    ball.setPointerCapture(press.pointerId)
    window.addEventListener('pointermove', move, { signal })
    window.addEventListener('pointerup', end, { signal })
    window.addEventListener('pointercancel', end, { signal })
  })
}
