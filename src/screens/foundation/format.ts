const KILOBYTE = 1024
const MEGABYTE = 1024 * KILOBYTE

const withOneDecimal = (value: number) => value.toFixed(1).replace(/\.0$/, '')

export function getFileSize(bytes: number) {
  if (bytes < KILOBYTE) return `${bytes}B`
  if (bytes < MEGABYTE) return `${withOneDecimal(bytes / KILOBYTE)}KB`
  return `${withOneDecimal(bytes / MEGABYTE)}MB`
}

/** Local date and time to the second, such as "2024-03-05 07:08:09". */
export function formatDateToSecend(value: string | number) {
  const date = new Date(value)
  const two = (part: number) => String(part).padStart(2, '0')
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-')
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')
  return `${day} ${time}`
}
