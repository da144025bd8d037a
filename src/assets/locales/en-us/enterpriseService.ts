import type { LocaleModule } from '../types'

export default {
  message: {
    enterpriseManagement: {
      enterpriseName: 'Enterprise Name',
      role: 'Role',
      roleSuperAdmin: 'Admin',
      roleMember: 'Member',
      phone: 'Phone Number',
    },
  },
} satisfies LocaleModule
