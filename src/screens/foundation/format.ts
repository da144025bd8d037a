/**
 * Turns sizes, dates and durations into short text for the screen, with no state between calls.
 */
const KILOBYTE = 1024
const MEGABYTE = 1024 * KILOBYTE

/**
 * 1536 bytes reach this as 1.5 and stay "1.5"; 2048 bytes give "2.0", shown as "2".
 */
const withOneDecimal = (value: number) => value.toFixed(1).replace(/\.0$/, '')

export function getFileSize(size?: number | null) {
  const bytes = size ?? 0
  if (bytes < KILOBYTE) return `${bytes}B`
  if (bytes < MEGABYTE) return `${withOneDecimal(bytes / KILOBYTE)}KB`
  return `${withOneDecimal(bytes / MEGABYTE)}MB`
}

/** Local date and time to the second, such as "2024-03-05 07:08:09". */
export function formatDateToSecend(value: string | number) {
  const date = new Date(value)
  const two = (part: number) => String(part).padStart(2, '0')
  // Months count from 0 in a Date, hence the added 1.
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-')
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')
  return `${day} ${time}`
}

/** Such as 05:09, or 01:05:09 from one hour on. */
export function formatSeconds(seconds: number) {
  const whole = Math.max(0, Math.floor(seconds))
  const hours = Math.floor(whole / 3600)
  // 3909 seconds are 65 minutes, of which 5 remain beside the hour: 01:05:09.
  const parts = [Math.floor(whole / 60) % 60, whole % 60]
  if (hours > 0) parts.unshift(hours)
  return parts.map(part => `${part}`.padStart(2, '0')).join(':')
}
