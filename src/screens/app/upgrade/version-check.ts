import { buildEnv } from '@/common/build-env'
import { SUCCESS } from '@/common/speech-cloud-frame'
import { desktopBridge } from '../../foundation/bridge'
import { getLang, getOsPlatform } from '../../foundation/locales'
import { type ApiReply, type RequestOptions, request } from '../../foundation/request'

interface VersionCheckReply {
  /** "0" no update, "1" optional update, "2" forced update. */
  update: string
  latestVersion: string
  /** The installer's address. */
  latestVersionUrl?: string
  /** Release notes by language. */
  latestVersionInfoMap?: { zh_CN?: string; en?: string }
}

export interface UpdateInfo {
  /** "1" optional, "2" forced; the service may come to know others. */
  kind: string
  latestVersion: string
  /** The release notes in the language of the screen. */
  updateContent: string
  downloadUrl: string
}

/** The processor matters on a Mac, whose versions differ by it; a browser doesn't tell it. */
function getPlatformWithArch() {
  const platform = getOsPlatform()
  if (platform !== 'mac' || !desktopBridge) return platform
  return desktopBridge.app.getArch() === 'arm64' ? 'mac-arm64' : 'mac-x64'
}

/** The newer version, `null` when this one is the latest, or nothing when the service can't say. */
export async function checkVersion(options?: Pick<RequestOptions, 'signal'>) {
  const { code, data } = await request<ApiReply<VersionCheckReply | null>>({
    ...options,
    url: '/business/v1/version/check',
    method: 'post',
    data: { version: buildEnv.APP_VERSION, platform: getPlatformWithArch() },
    forEveryone: true,
  })
  if (code !== SUCCESS) return undefined
  return data && data.update !== '0' ? updateInfo(data) : null
}

function updateInfo(reply: VersionCheckReply): UpdateInfo {
  const notes = reply.latestVersionInfoMap
  return {
    kind: reply.update,
    latestVersion: reply.latestVersion,
    updateContent: (getLang() === 'zh-cn' ? notes?.zh_CN : notes?.en) ?? '',
    downloadUrl: reply.latestVersionUrl ?? '',
  }
}
