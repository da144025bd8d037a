import { formatDateToSecend, formatSeconds } from '../../foundation/format'

/** Seconds, such as 59:59 or 01:00:00; "-" when unknown. */
export const formatDuration = (seconds: number) => (seconds ? formatSeconds(seconds) : '-')

/** When a question was asked, by milliseconds from the start. */
export const formatQaTime = (milliseconds = 0) => formatSeconds(milliseconds / 1000)

/** Local time to the minute; "-" when unknown. */
export const formatFullTime = (time?: number) =>
  time ? formatDateToSecend(time).replace(/:\d+$/, '') : '-'

/** The same without a year that is the present one. */
export const formatCreateTime = (time?: number) =>
  formatFullTime(time).replace(`${new Date().getFullYear()}-`, '')
