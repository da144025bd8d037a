/** The credentials that a page builds for the shell's sockets to the speech cloud. */
export interface ServiceAuth {
  appid: string
  bizid: string
  accesskey: string
  version: string
  modelid: string
  /** Empty while nobody is signed in, and so is the session. */
  uid: string
  session: string
  /** 32 lower-case hexadecimal digits, drawn whenever the record is built. */
  traceid: string
}

export interface ChannelInfo {
  code: string
  name: string
}

export type AppLanguage = 'zh-cn' | 'en-us'

export interface Point {
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Rectangle extends Point, Size {}
