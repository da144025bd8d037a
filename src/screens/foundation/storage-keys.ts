/** Local-storage keys that several windows read: they must never change. */
export const storageKeys = {
  userInfo: 'morv_user_info',
  session: 'morv_user_session',
  accountType: 'morv_account_type',
  deviceId: 'account_api_device_id',
  convertChannel: 'convertChannel',
} as const
