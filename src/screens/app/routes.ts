import type { Component } from 'vue'
import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'

declare module 'vue-router' {
  interface RouteMeta {
    /** Decides in place of `nav.needLogin` where it is set. */
    requiresAuth?: boolean
    headerType?: string
    /** Whether the account menu shows the user on this page. */
    showUserInfo?: boolean
    nav?: { key?: string; label?: string; needLogin: boolean; isBeat?: boolean }
  }
}

export const HOME = '/text-translate'

/** Paths that stay open without login. */
export const whiteList: readonly string[] = [HOME, '/doc-translate', '/format-convert', '/ta-zu']

const pages = import.meta.glob<Component>('../*/*Page.vue', { import: 'default' })

/** The page of that name, wherever its feature keeps it; loaded on its first visit. */
function page(name: string) {
  const file = Object.keys(pages).find(path => path.endsWith(`/${name}.vue`))
  return (file && pages[file]) || (() => import('./PlaceholderPage.vue'))
}

const common = { headerType: 'nav', showUserInfo: true }
const needLogin = true

export const routes: RouteRecordRaw[] = [
  {
    path: HOME,
    name: 'text-translate',
    component: page('TextTranslatePage'),
    meta: { ...common, nav: { needLogin } },
  },
  {
    path: '/doc-translate',
    name: 'doc-translate',
    component: page('DocTranslatePage'),
    meta: { ...common, nav: { needLogin } },
  },
  {
    path: '/format-convert',
    name: 'format-convert',
    component: page('FormatConvertPage'),
    meta: { ...common, nav: { needLogin } },
  },
  {
    path: '/simultaneous-interpretation',
    name: 'simultaneous-interpretation',
    component: page('SimultaneousInterpretationPage'),
    meta: { ...common, nav: { needLogin } },
  },
  {
    path: '/data-center',
    name: 'dataCenter',
    component: page('DataCenterPage'),
    meta: { ...common, nav: { key: 'data', label: 'navHeader.dataCenter', needLogin } },
  },
  {
    path: '/terminology-database',
    name: 'terminologyDatabase',
    component: page('TerminologyDatabasePage'),
    meta: {
      ...common,
      nav: { key: 'terminology', label: 'navHeader.terminologyDatabase', needLogin },
    },
  },
  {
    path: '/smart-hardware',
    name: 'smartHardware',
    component: page('SmartHardwarePage'),
    meta: { ...common, nav: { key: 'smartHardware', label: 'navHeader.smartHardware', needLogin } },
  },
  {
    path: '/ai-simultaneous-interpretation',
    name: 'ai-simultaneous-interpretation',
    component: page('AiSimultaneousInterpretationPage'),
    meta: {
      ...common,
      requiresAuth: true,
      nav: {
        key: 'aiSimultaneousInterpretation',
        label: 'navHeader.aiSimultaneousInterpretation',
        needLogin,
      },
    },
  },
  {
    path: '/ta-zu',
    name: 'ta-zu',
    component: page('TazuPage'),
    meta: { ...common, nav: { needLogin, isBeat: true } },
  },
  { path: '/', redirect: HOME },
  { path: '/:rest(.*)*', redirect: HOME },
]

export const router = createRouter({ history: createWebHashHistory(), routes })
