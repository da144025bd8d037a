import type { HeadsetDeviceInfo } from '@/shell/bridge/contract'

const MINIMUM_VERSION = '1.0.1.12'

/** The numbers of a text such as "v1.0.2"; undefined for what is no version. */
function partsOf(version: string) {
  const [, digits] = /^[vV]?(\d+(?:\.\d+)+)$/.exec(version.trim()) ?? []
  return digits?.split('.').map(BigInt)
}

function isOlder(version: string) {
  const parts = partsOf(version)
  if (!parts) return false
  const minimum = partsOf(MINIMUM_VERSION) ?? []
  const length = Math.max(parts.length, minimum.length)
  for (let index = 0; index < length; index++) {
    const [part = 0n, least = 0n] = [parts[index], minimum[index]]
    if (part !== least) return part < least
  }
  return false
}

/** Whether the case or an earbud can't take part in an AI interpretation yet. */
export const hasUnsupportedFirmware = ({
  firmwareVersion,
  leftVersion,
  rightVersion,
}: HeadsetDeviceInfo) =>
  [firmwareVersion, leftVersion, rightVersion].some(version => version && isOlder(version))
