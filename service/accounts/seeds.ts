/** The accounts that a fresh service begins with. Any other number gets one at its first sign-in by code. */
export const SEED_PASSWORD = 'welcome-2025'

export const seedEnterprise = { enterpriseId: 'ent-1001', name: '晨光贸易有限公司' }

export interface Seed {
  phone: string
  nickname: string
  about: string
  role?: 'ADMIN' | 'MEMBER'
  underReview?: true
}

export const seeds: readonly Seed[] = [
  { phone: '13800000001', nickname: '林晓', about: 'personal account, with sample records' },
  { phone: '13800000002', nickname: '周岚', about: 'enterprise administrator', role: 'ADMIN' },
  { phone: '13800000003', nickname: '陈默', about: 'enterprise member', role: 'MEMBER' },
  {
    phone: '13800000004',
    nickname: '何夕',
    about: 'enterprise application under review',
    underReview: true,
  },
]
