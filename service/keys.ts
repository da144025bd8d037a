/** What the local service knows of its clients: the access keys in clear, worth nothing elsewhere. */
export const accountClient = {
  appid: 'LOCALACC',
  accessKeyId: 'local-account-key-01',
  accessKeySecret: 'local-account-secret-for-development-0001',
}

export const businessClient = {
  accessKeyId: 'local-business-key-01',
  accessKeySecret: 'local-business-secret-for-development-001',
}

/** What clients of the speech cloud name themselves by. */
export const speechCloudClient = {
  accesskey: '00000000-0000-4000-8000-00000000c0de',
  appid: 'LOCALAPP',
  bizid: '0c0ffee0',
  modelid: 'LocalPc1',
  pver: '1.0',
}

/** The model that interprets for the headset. */
export const HEADSET_MODEL = 'LocalEar'
