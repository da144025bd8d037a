let context: CanvasRenderingContext2D | null | undefined

/** Whether a text is wider than so many pixels. */
export function isTextTooLong(text: string, maxWidth: number, fontSize = 14) {
  context ??= document.createElement('canvas').getContext('2d')
  if (!context) return false
  context.font = `${fontSize}px Arial`
  return context.measureText(text).width > maxWidth
}

/** Keeps as much of both ends of a name as fits, with "..." between them. */
export function formatFileName(name: string, maxWidth: number, fontSize = 14) {
  if (!isTextTooLong(name, maxWidth, fontSize)) return name
  for (let kept = Math.floor((name.length - 3) / 2); kept > 0; kept--) {
    const candidate = `${name.slice(0, kept)}...${name.slice(-kept)}`
    if (!isTextTooLong(candidate, maxWidth, fontSize)) return candidate
  }
  return '...'
}
