import { constants, createHash, createHmac, publicEncrypt, randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { request as httpsRequest } from 'node:https'
import { openEnvelope, sealEnvelope } from './accounts/envelope'
import { accountClient, businessClient } from './keys'
import type { ApiReply } from './reply'
import type { Service } from './server'

interface Sent {
  method?: string
  headers?: Record<string, string>
  body?: string | Buffer
}

/** A small client for the service's own tests; the application has its own. */
export function testClient(service: Service) {
  const ca = readFileSync(service.certificate.path)

  function send(path: string, { method = 'GET', headers, body }: Sent = {}) {
    return new Promise<{ status: number; headers: Record<string, unknown>; body: Buffer }>(
      (resolve, reject) => {
        const request = httpsRequest(`${service.origin}${path}`, { ca, method, headers })
        request.on('error', reject)
        request.on('response', async response => {
          const chunks: Buffer[] = []
          try {
            for await (const chunk of response) chunks.push(chunk)
          } catch (error) {
            return reject(error)
          }
          const { statusCode = 0, headers } = response
          resolve({ status: statusCode, headers, body: Buffer.concat(chunks) })
        })
        request.end(body)
      },
    )
  }

  function sign(scheme: string, secret: string, path: string, md5: string, type: string) {
    const date = new Date().toUTCString()
    const nonce = randomUUID().replaceAll('-', '')
    const text = ['POST', path, '', md5, type, date, nonce, '', ''].join('\n')
    const signature = createHmac('sha1', secret).update(text).digest('base64')
    return {
      Authorization: `${scheme}:${signature}`,
      'Content-MD5': md5,
      'x-date': date,
      Nonce: nonce,
      'Content-Type': type,
      'X-Ca-Version': '1.1',
    }
  }

  const md5 = (text: string) => createHash('md5').update(text).digest('base64')

  return {
    send,

    async account(path: string, param: object, modelid = 'pc', devid = 'd'.repeat(32)) {
      const { appid, accessKeyId, accessKeySecret } = accountClient
      const base = { appid, modelid, devid, version: '1.1', traceid: randomUUID(), ua: 'Test' }
      const body = sealEnvelope(JSON.stringify({ base, param }))
      const scheme = `account ${accessKeyId}`
      const headers = sign(scheme, accessKeySecret, path, md5(body), 'application/json')
      const reply = await send(`/account${path}`, { method: 'POST', headers, body })
      const text = reply.body.toString()
      return JSON.parse(openEnvelope(text) ?? text) as ApiReply
    },

    /** `login` adds the headers of a signed-in user; a `FormData` goes out as multipart. */
    async business(
      path: string,
      data: object | FormData = {},
      login?: { userid: string; session: string },
      more: Record<string, string> = {},
    ) {
      const isForm = data instanceof FormData
      const wire = new Response(isForm ? data : JSON.stringify(data))
      const type = isForm ? (wire.headers.get('content-type') ?? '') : 'application/json'
      const body = Buffer.from(await wire.arrayBuffer())
      const signed = isForm
        ? [...data.values()].filter(value => typeof value === 'string').join('')
        : body.toString()
      const headers = {
        ...(login && { 'x-userid': login.userid, 'x-session': login.session }),
        ...more,
        ...sign(
          `Quorvix ${businessClient.accessKeyId}`,
          businessClient.accessKeySecret,
          path,
          md5(signed.replaceAll('\n', '\r\n')),
          type.replace(/;.*/, ''),
        ),
        'Content-Type': type,
      }
      const reply = await send(path, { method: 'POST', headers, body })
      return JSON.parse(reply.body.toString()) as ApiReply
    },
  }
}

/** A password as clients send it. */
export function encipherPassword(password: string, pukey: string) {
  const key = `-----BEGIN PUBLIC KEY-----\n${pukey}\n-----END PUBLIC KEY-----`
  const padding = constants.RSA_PKCS1_PADDING
  return publicEncrypt({ key, padding }, Buffer.from(password)).toString('base64')
}
