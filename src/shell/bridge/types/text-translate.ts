/** What the main window and the popup window share of the text translation. */

export interface LangSelectionSnapshot {
  srcLang: string
  targetLang: string
  autoDetectedSrcLang: string
  unAutoDetectedSrcLang: string
}

export interface TextContentSnapshot {
  srcText: string
  targetText: string
  translateModel: 'llm' | 'normal'
  isTranslating: boolean
}

export interface TextTranRecord {
  recordId: string
  srcLang: string
  recogLangs: string[] | null
  targetLang: string
  srcText: string
  targetText: string
  scene: string
  title: string
  createTime: string
  updateTime: string
  favor: boolean
  favorId: string
  /** JSON text of the explanation that was saved with the record. */
  termExplanation?: string
  recordBenefitRemain?: { termExplanation?: number; aiPolish?: number }
}

export interface TranRecordSnapshot {
  currentRecordId: string | null
  recordList: TextTranRecord[]
  syncCount: number
}

/** The user's base record; the account service may leave out all but the id. */
export interface UserInfo {
  userid: string
  nickname?: string
  ccode?: string
  phone?: string
  headpic?: string
}

export interface UserSnapshot {
  isLogin: boolean
  /** Id of the user whose texts are kept, also after an expired login; empty when they are nobody's. */
  owner: string
  userInfo: UserInfo | null
  session: string | null
  /** In whose workspace the user works; null in the personal one. */
  enterprise: { role: string; enterpriseId?: string } | null
}
