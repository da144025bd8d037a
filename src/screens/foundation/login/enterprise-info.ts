/*
 * Turns a reply of unknown shape into the membership record that the app uses. The reply's `name`
 * becomes `enterpriseName`, and the remaining fields pass through as they came.
 */
import { AccountType } from './stored-login'

/** The user's membership of an enterprise. */
export interface EnterpriseInfo {
  joined: true
  role: AccountType.ENTERPRISE_ADMIN | AccountType.ENTERPRISE_USER
  enterpriseName?: string
  enterpriseId?: string
  status?: unknown
  position?: unknown
  expectPeoples?: unknown
  memberCount?: number
  maxMemberCount?: number
  joinTime?: unknown
  createTime?: unknown
  /** The enterprise may use the smart-hardware features. */
  hardwareEnterpriseEnabled?: boolean
}

type EnterpriseReply = Omit<EnterpriseInfo, 'joined' | 'role' | 'enterpriseName'> & {
  role?: string
  name?: string
}

/**
 * Null for anything but an object. An empty object still counts as joined, with the member role,
 * since only the exact text 'ADMIN' makes an administrator.
 */
export function toEnterpriseInfo(data: unknown): EnterpriseInfo | null {
  if (!data || typeof data !== 'object') return null
  const reply = data as EnterpriseReply
  return {
    joined: true,
    role: reply.role === 'ADMIN' ? AccountType.ENTERPRISE_ADMIN : AccountType.ENTERPRISE_USER,
    enterpriseName: reply.name,
    enterpriseId: reply.enterpriseId,
    status: reply.status,
    position: reply.position,
    expectPeoples: reply.expectPeoples,
    memberCount: reply.memberCount,
    maxMemberCount: reply.maxMemberCount,
    joinTime: reply.joinTime,
    createTime: reply.createTime,
    hardwareEnterpriseEnabled: reply.hardwareEnterpriseEnabled,
  }
}
