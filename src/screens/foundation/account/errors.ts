/*
 * Keeps apart the two ways in which a call to the account service fails: a refusal, which has a
 * code, and a transfer without a usable reply, which has none. A refusal looks up its code in a
 * table of tips to find words for the user. The table is built once, when the module loads, and is
 * read as each error is constructed.
 */
import type { ApiReply } from '../request'

/** The account service refused an operation. */
export class AccountServiceError extends Error {
  override name = 'AccountServiceError'
  readonly code: string
  readonly desc: string
  readonly data: unknown
  /** What to tell the user. */
  readonly friendlyDesc: string

  constructor(
    reply: ApiReply,
    readonly httpStatusCode: number,
  ) {
    // Code 410101 gives 退出失败 from the table; 210105 is not listed, so the service's own
    // description is used.
    const friendlyDesc = tips.get(reply.code) ?? reply.desc
    // The user's words are the error's `message` too; the service's wording remains in `desc`.
    super(friendlyDesc)
    this.code = reply.code
    this.desc = reply.desc
    this.data = reply.data
    this.friendlyDesc = friendlyDesc
  }
}

/** No usable reply came from the account service. */
export class AccountTransportError extends Error {
  override name = 'AccountTransportError'
  readonly httpStatusCode: number

  constructor(
    message: string,
    /** The HTTP status; 0 for a network failure, 408 for the time-out. */
    readonly statusCode: number,
    readonly event?: ProgressEvent,
    readonly transfer?: XMLHttpRequest,
  ) {
    super(message)
    // The same value under the name that `AccountServiceError` uses, so the status can be read
    // from either error alike.
    this.httpStatusCode = statusCode
  }
}

/**
 * Each tip with the codes it stands for, parted by exactly one space, as they are split there.
 * Codes are strings because leading zeros count, as in 010001. List a code under one tip only: of
 * two, the later would win.
 */
const codesByTip = {
  手机号已注册: '110101 110305',
  短信下发失败:
    '110102 110104 110105 110106 210102 210104 390102 140101 140102 140103 360101 360102 360103',
  请填写正确的手机号: '110103 110202 110302',
  验证码验证失败: '110201 110205 360201 360202 360203',
  请填写正确的验证码: '110203 110204',
  注册失败: '110301 110303 110304',
  请输入正确的手机号: '210101 210103 390103',
  请输入正确的验证码: '210201 390202',
  图片验证码不正确: '210202 220205',
  登录失败: '220201 220202 230101 240101 250101 250102',
  请输入正确的账号: '220203',
  请输入正确的密码: '220204',
  账号不存在: '390101 390201',
  短信验证码验证失败: '390203',
  密码修改失败: '390301 390302 390303 390304 320202 320203 320204 320205 320206',
  退出失败: '410003 410101',
  下线失败: '520201',
  缺少必要参数: '010001',
  参数不能为空: '010002',
  参数格式错误: '010003',
  应用未接入: '010004',
  IP非法: '010005',
  请求包解析失败: '020001',
  会话失效: '020002',
  数据库异常: '030001',
  系统未知错误: '999999',
  扫码登录失败: '260101 260201 260202 260203 260204 260205 260301 260303',
  第三方账号登录失败: '270101 270201 270202 270203 270204 270205',
  手机号绑定失败:
    '270301 270302 270303 270304 270401 310101 310102 310103 310104 310105 310106 310201 310202 310203',
  验证码获取失败: '280101',
  图片验证码获取失败: '290101 290102',
  资料修改失败: '320103 320105 320106 320107 320108 320109',
  头像修改失败: '320302 320303 320304 320306 320307',
  '图片大小不能超过 500 kb': '320305',
  绑定失败: '330101 330102 330103 330104 330105',
  解绑失败: '330201 330202 330203',
  用户信息查询失败: '340102 340201 420601',
  账号注销失败:
    '400200 400300 400400 400500 400600 400700 400900 401100 401200 401500 401600 401700 401800 401900 402000 420101 620201',
  参数类型错误: '510003',
  会话延期失败: '510103 510201',
  设备查询失败: '520101',
  账号查询失败: '610101 610102',
  手机号查询失败: '620101 620102 620103',
  登录方式查询失败: '620301 620302',
  国家码查询失败: '620401',
}

/**
 * Turns the table round for the look-up by code: '110101 110305' becomes two entries with the same
 * tip. `as const` makes each pair a tuple, which the `Map` constructor needs for its types.
 */
const tips = new Map(
  Object.entries(codesByTip).flatMap(([tip, codes]) =>
    codes.split(' ').map(code => [code, tip] as const),
  ),
)
