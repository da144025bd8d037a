import { type RequestOptions, request } from './client'

/** The answer has the code "800002" while the user's application to an enterprise is under review. */
export const getEnterpriseInfo = (data: object, options?: Pick<RequestOptions, 'quiet'>) =>
  request({
    ...options,
    url: '/business/v1/enterprise/info',
    method: 'post',
    data,
    headers: { 'x-workspace-type': 'enterprise' },
  })

export const cancelEnterprise = (data: object) =>
  request({ url: '/business/v1/enterprise/cancel', method: 'post', data })
