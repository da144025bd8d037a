// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from 'vitest'
import { followGestures } from './gestures'

let told: unknown[]
let ball: HTMLElement
let nextFrame: (() => void) | undefined

beforeEach(() => {
  told = []
  nextFrame = undefined
  // Keeps the callback instead of running it, so that a test decides when a frame passes.
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => {
    nextFrame = run
    return 1
  })
  vi.stubGlobal('cancelAnimationFrame', () => {
    nextFrame = undefined
  })
  ball = document.createElement('div')
  ball.setPointerCapture = () => {}
  // The ball has to be in the document for its events to bubble up to the window, where moves and
  // releases are listened for.
  document.body.replaceChildren(ball)
  followGestures(ball, {
    openPanel: () => told.push('click'),
    dragStart: () => told.push('start'),
    dragMove: ({ dx, dy }) => told.push([dx, dy]),
    dragEnd: () => told.push('end'),
  })
})

const point = (type: string, x: number, y: number) =>
  ball.dispatchEvent(
    new PointerEvent(type, { screenX: 100 + x, screenY: 100 + y, isPrimary: true, bubbles: true }),
  )

it('tells a click, also when the hand trembles', () => {
  point('pointerdown', 0, 0)
  point('pointermove', 4, -4)
  point('pointerup', 4, 4)
  expect(told).toEqual(['click'])
})

// The move to 5 starts the drag, and 9, 1 replaces it before the frame comes. The release flushes
// the waiting 0, 0 ahead of the end; the move to 50, 50 finds no listener any more.
it('tells one move a frame, and the last one before the end', () => {
  point('pointerdown', 0, 0)
  point('pointermove', 5, 0)
  point('pointermove', 9, 1)
  nextFrame?.()
  point('pointermove', 20, 2)
  point('pointermove', 0, 0)
  point('pointerup', 0, 0)
  point('pointermove', 50, 50)
  expect(told).toEqual(['start', [9, 1], [0, 0], 'end'])
})

// An offset of 5 is too far for a click, and without a move no drag has begun.
it('takes a press that ends elsewhere for nothing', () => {
  point('pointerdown', 0, 0)
  point('pointerup', 5, 0)
  expect(told).toEqual([])
})
