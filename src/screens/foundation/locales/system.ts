/**
 * Tells the operating system from what the browser reports: the platform hint is searched first,
 * then the user agent, ignoring case. "macOS" gives 'mac'; without a match it is 'unknown'.
 */
export type OsPlatform = 'windows' | 'mac' | 'linux' | 'unknown'

const marks = [
  ['win', 'windows'],
  ['mac', 'mac'],
  ['linux', 'linux'],
] as const

function platformIn(text = ''): OsPlatform | undefined {
  const lower = text.toLowerCase()
  return marks.find(([mark]) => lower.includes(mark))?.[1]
}

export function getOsPlatform(): OsPlatform {
  const { userAgentData } = navigator as { userAgentData?: { platform?: string } }
  return platformIn(userAgentData?.platform) ?? platformIn(navigator.userAgent) ?? 'unknown'
}

export const isWindows = () => getOsPlatform() === 'windows'
export const isMac = () => getOsPlatform() === 'mac'
