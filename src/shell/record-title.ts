/** Names a record after the day. */
export function titleOfToday(kind: string) {
  const now = new Date()
  const two = (value: number) => `${value}`.padStart(2, '0')
  return `${now.getFullYear()}年${two(now.getMonth() + 1)}月${two(now.getDate())}日 ${kind}`
}
