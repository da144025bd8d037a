import { type ApiReply, request } from '../../foundation/request'
import type { NameLanguage } from './catalogue'

export type ExtraLangNames = Partial<Record<NameLanguage, { langCode: string; langName: string }[]>>

export const checkLangConfig = () =>
  request<ApiReply<{ text?: { url?: string } } | null>>({
    url: '/business/v1/checkTransConfig',
    method: 'post',
    headers: { 'x-workspace-type': 'enterprise' },
    data: { sceneList: ['text'], product: 'web', version: 'v2' },
  })

/** Names of languages that records may carry although the catalogue lacks them. */
export const getExtraLangCodeMapApi = () =>
  request<ApiReply<ExtraLangNames | null>>({
    url: '/business/v1/langName',
    method: 'post',
    data: { product: 'app' },
  })

export interface BusinessConsult {
  company: string
  industry: string
  contactInfo: string
  interest: string
}

export const createBusinessConsult = (data: BusinessConsult) =>
  request({ url: '/business/v1/createBusinessConsult', method: 'post', data })

/** Answers a token that signs the user in once, on the website that an outer link leads to. */
export const createOutterLoginToken = () =>
  request<ApiReply<string>>({ url: '/business/v1/createLoginToken', method: 'post', data: {} })
