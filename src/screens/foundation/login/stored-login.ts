import type { UserInfo } from '@/shell/bridge/contract'
import { store } from '../storage'
import { storageKeys } from '../storage-keys'

export enum AccountType {
  PERSONAL = 'personal',
  ENTERPRISE_ADMIN = 'ADMIN',
  ENTERPRISE_USER = 'MEMBER',
}

/** The login as all windows share it. It outlives the application; each window starts from it. */
export const storedLogin = {
  get session() {
    return localStorage.getItem(storageKeys.session)
  },

  saveSession(session: string) {
    store(storageKeys.session, session)
  },

  get userid(): string | undefined {
    try {
      const { userid } = JSON.parse(localStorage.getItem(storageKeys.userInfo) ?? '{}')
      return typeof userid === 'string' ? userid : undefined
    } catch {
      return undefined
    }
  },

  saveUser(user: UserInfo) {
    store(storageKeys.userInfo, JSON.stringify(user))
  },

  get accountType() {
    const stored = localStorage.getItem(storageKeys.accountType)
    return Object.values(AccountType).find(type => type === stored)
  },

  saveAccountType(type: AccountType) {
    store(storageKeys.accountType, type)
  },

  /** Whether a window's session is still the stored one: another window may have signed in anew. */
  belongsTo(session: string | null) {
    return !session || !this.session || this.session === session
  },

  clear() {
    localStorage.removeItem(storageKeys.userInfo)
    localStorage.removeItem(storageKeys.session)
    localStorage.removeItem(storageKeys.accountType)
  },
}
