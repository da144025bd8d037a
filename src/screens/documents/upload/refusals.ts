import { toast } from '../../foundation/toast'

/** Milliseconds that each message has for itself. */
const SLOT = 3200

interface Refusal {
  type: 'error' | 'warning'
  message: string
}

/** Shows why files were refused, one reason after the other and none of them twice in a row. */
export function createRefusalLine() {
  /** The first one is on the screen. */
  const line: Refusal[] = []

  function showFirst() {
    const [first] = line
    if (!first) return
    toast[first.type](first.message)
    setTimeout(() => {
      line.shift()
      showFirst()
    }, SLOT)
  }

  return (refusal: Refusal) => {
    if (line.some(({ message }) => message === refusal.message)) return
    line.push(refusal)
    if (line.length === 1) showFirst()
  }
}
