import { formatSeconds } from '../../foundation/format'

const two = (value: number) => `${value}`.padStart(2, '0')

/** Seconds, such as 59:59 or 01:00:00; "-" when unknown. */
export const formatDuration = (seconds: number) => (seconds ? formatSeconds(seconds) : '-')

/** When a question was asked, by milliseconds from the start. */
export const formatQaTime = (milliseconds = 0) => formatSeconds(milliseconds / 1000)

function partsOf(time: number) {
  const date = new Date(time)
  const day = `${two(date.getMonth() + 1)}-${two(date.getDate())}`
  const minute = `${two(date.getHours())}:${two(date.getMinutes())}`
  return { year: date.getFullYear(), dayAndMinute: `${day} ${minute}` }
}

/** Local time with its year; "-" when unknown. */
export function formatFullTime(time?: number) {
  if (!time) return '-'
  const { year, dayAndMinute } = partsOf(time)
  return `${year}-${dayAndMinute}`
}

/** The same without a year that is the present one. */
export function formatCreateTime(time?: number) {
  if (!time) return '-'
  const { year, dayAndMinute } = partsOf(time)
  return year === new Date().getFullYear() ? dayAndMinute : formatFullTime(time)
}
