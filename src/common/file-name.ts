/** Bytes before the ending. File systems take little more, and a browser drops a longer name altogether. */
const LONGEST_NAME = 200
const UNFIT = /[\\/:*?"<>|\p{Cc}]/gu
/** Names that Windows keeps for devices, whatever follows after a dot. */
const DEVICES = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i

/** A name that every file system takes for what a user or a server has called a file. */
export function fittingName(name: string) {
  const ending = /\.\w+$/.exec(name)?.[0] ?? ''
  const body = name
    .slice(0, name.length - ending.length)
    .replace(UNFIT, '_')
    .replace(/^[\s.]+|[\s.]+$/g, '')
  if (!body) return `download${ending}`
  const bytes = new TextEncoder().encode(DEVICES.test(body) ? `_${body}` : body)
  // As a stream, it leaves out a character that was cut in two.
  return new TextDecoder().decode(bytes.subarray(0, LONGEST_NAME), { stream: true }) + ending
}
