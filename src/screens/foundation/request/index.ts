export { signVerifyDecrypt } from './access-keys'
export {
  type ApiReply,
  configureRequest,
  generateAuthHeaders,
  generateTraceId,
  getRequestHeaders,
  type PagedReply,
  type RequestConfig,
  type RequestOptions,
  request,
  requestWithAbort,
  SessionExpiredError,
} from './client'
export { dataOf, RefusalError } from './data-of'
export { cancelEnterprise, getEnterpriseInfo } from './enterprise'
export { isCanceled, TransferError } from './transfer'
