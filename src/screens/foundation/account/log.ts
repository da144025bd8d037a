let isDebugging = false

function heading() {
  const now = new Date()
  const day = [now.getFullYear(), now.getMonth() + 1, now.getDate()].join('-')
  const [minutes, seconds] = [now.getMinutes(), now.getSeconds()].map(part =>
    String(part).padStart(2, '0'),
  )
  const line = '-'.repeat(11)
  return `${line}${day} ${now.getHours()}:${minutes}:${seconds}${line}`
}

/** The debug log of the account client. It is told paths and codes only, never keys or contents. */
export const commonUtil = {
  Log(entry: unknown) {
    if (!isDebugging) return
    console.log(typeof entry === 'string' ? `${heading()}\n${entry}` : entry)
  },
  setDebug(enabled: boolean) {
    isDebugging = enabled
  },
}
