import type { LocaleModule } from '../types'

export default {
  message: {
    enterpriseManagement: {
      enterpriseName: '企业名称',
      role: '角色',
      roleSuperAdmin: '超级管理员',
      roleMember: '成员',
      phone: '手机号码',
    },
  },
} satisfies LocaleModule
