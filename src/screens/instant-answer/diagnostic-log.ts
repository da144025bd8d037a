import { desktopBridge } from '../foundation/bridge'

/** Adds a line to the shell's log of the instant answers, which must not hold what was said. */
export function diagnosticLog(event: string, details: object = {}) {
  desktopBridge?.tazu.log({ event, details: { ...details } }).catch(() => {})
}
