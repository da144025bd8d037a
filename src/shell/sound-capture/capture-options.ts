/** What the capture modules of both systems are given alike. */

export const SAMPLE_RATE = 16_000

export type Initialize = (
  onStatus: (status: unknown) => void,
  onLog: (code: number, text: string) => void,
  logFolder: string,
) => unknown

export const logStatus = (status: unknown) => console.log('[RecorderService] Capture:', status)

export function logCode(code: number, text: string) {
  if (code !== 0) console.log('[RecorderService] Capture module:', code, text)
}
