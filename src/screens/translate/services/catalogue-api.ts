/*
 * Two POST requests behind the language catalogue: one asks for the address of the online
 * catalogue, the other for extra names in each interface language. Either reply may carry null as
 * its data, whatever its type promises otherwise.
 */
import { type ApiReply, request } from '../../foundation/request'
import type { NameLanguage } from './catalogue'

export type ExtraLangNames = Partial<Record<NameLanguage, { langCode: string; langName: string }[]>>

export const checkLangConfig = () =>
  request<ApiReply<{ text?: { url?: string } } | null>>({
    url: '/business/v1/checkTransConfig',
    method: 'post',
    headers: { 'x-workspace-type': 'enterprise' },
    data: { sceneList: ['text'], product: 'web', version: 'v2' },
    forEveryone: true,
  })

/** Names of languages that records may carry although the catalogue lacks them. */
export const getExtraLangCodeMapApi = () =>
  request<ApiReply<ExtraLangNames | null>>({
    url: '/business/v1/langName',
    method: 'post',
    data: { product: 'app' },
    forEveryone: true,
  })
