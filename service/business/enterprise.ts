/*
 * Tells a user about their enterprise and their role in it, and lets an administrator dissolve it.
 * Both calls find the enterprise through the signed-in account, and their refusal codes say why
 * there is none to show or to end.
 */
import type { Endpoints } from '../endpoints'
import { ok, Refusal } from '../reply'

/** The membership of the signed-in user, and the end of an enterprise. */
export function registerEnterprise({ accounts, business }: Endpoints) {
  business('/business/v1/enterprise/info', ({ account, request }) => {
    if (request.headers['x-workspace-type'] !== 'enterprise') {
      throw new Refusal('010001', 'x-workspace-type must be enterprise')
    }
    // Asked before membership, because an applicant without one would otherwise be told 800001.
    if (account.underReview) throw new Refusal('800002', 'The application is under review')
    const enterprise = accounts.enterpriseOf(account)
    if (!enterprise || !account.membership) throw new Refusal('800001', 'No enterprise')
    const { role, joinTime } = account.membership
    return ok({
      ...enterprise,
      role,
      joinTime,
      status: 'normal',
      position: '',
      expectPeoples: String(enterprise.maxMemberCount),
      memberCount: accounts.membersOf(enterprise).length,
      hardwareEnterpriseEnabled: true,
    })
  })

  business('/business/v1/enterprise/cancel', ({ account }) => {
    const enterprise = accounts.enterpriseOf(account)
    // Comes before the role check, so a user without an enterprise gets 800010 and not 800003.
    if (!enterprise) throw new Refusal('800010', 'The enterprise is gone already')
    if (account.membership?.role !== 'ADMIN') throw new Refusal('800003', 'Only administrators may')
    accounts.dissolve(enterprise)
    return ok()
  })
}
