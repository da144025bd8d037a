import { arch } from 'node:os'

/** Which system the application believes to run on. */
export function simulatedSystem(): NodeJS.Platform {
  const asked = process.env.APP_SYSTEM
  if (asked === 'win32' || asked === 'darwin') return asked
  return process.platform === 'linux' ? 'win32' : process.platform
}

interface Brand {
  name: string
  version: string
  chromium: string
  electron: string
}

/** What a page can learn about its system: the same that Electron tells it on the real one. */
export function userAgentOverride({ name, version, chromium, electron }: Brand) {
  const mac = simulatedSystem() === 'darwin'
  const system = mac ? 'Macintosh; Intel Mac OS X 10_15_7' : 'Windows NT 10.0; Win64; x64'
  const major = chromium.split('.')[0]!
  const product = name.replaceAll(' ', '')
  return {
    userAgent: `Mozilla/5.0 (${system}) AppleWebKit/537.36 (KHTML, like Gecko) ${product}/${version} Chrome/${major}.0.0.0 Electron/${electron} Safari/537.36`,
    platform: mac ? 'MacIntel' : 'Win32',
    userAgentMetadata: {
      brands: [
        { brand: 'Chromium', version: major },
        { brand: 'Not)A;Brand', version: '24' },
      ],
      platform: mac ? 'macOS' : 'Windows',
      platformVersion: '15.0.0',
      architecture: arch().startsWith('arm') ? 'arm' : 'x86',
      bitness: '64',
      model: '',
      mobile: false,
    },
  }
}
