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
