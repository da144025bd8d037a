import { hmac } from '@noble/hashes/hmac.js'
import { md5, sha1 } from '@noble/hashes/legacy.js'
import { newId } from '@/common/new-id'
import { toBase64, toBytes } from './encoding'

export interface AccessKey {
  /** The scheme word of the Authorization header. */
  scheme: string
  accessKeyId: string
  accessKeySecret: string
}

export interface SignedRequest {
  method: string
  path: string
  query: string
  contentMd5: string
  contentType: string
  /** Two more lines that some services sign. */
  signedHeaders?: string
  canonicalizedHeaders?: string
}

export const contentMd5 = (body: string) => toBase64(md5(toBytes(body)))

/** The headers that prove a request to the business API and to the account service. */
export function signatureHeaders(request: SignedRequest, key: AccessKey): Record<string, string> {
  const date = new Date().toUTCString()
  const nonce = newId()
  const stringToSign = [
    request.method.toUpperCase(),
    request.path,
    request.query,
    request.contentMd5,
    request.contentType,
    date,
    nonce,
    request.signedHeaders ?? '',
    request.canonicalizedHeaders ?? '',
  ].join('\n')
  const signature = toBase64(hmac(sha1, toBytes(key.accessKeySecret), toBytes(stringToSign)))
  return {
    Authorization: `${key.scheme} ${key.accessKeyId}:${signature}`,
    'Content-MD5': request.contentMd5,
    'x-date': date,
    Nonce: nonce,
    'Content-Type': request.contentType,
    'X-Ca-Version': '1.1',
  }
}
