/*
 * Checks which language a window starts with, what it then reports to the shell, and how it
 * follows other windows. The shell is stubbed before the language module is imported, and the
 * start-up runs before anything is compared.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'

// The current language lives in module state, so without fresh modules one case would start with
// the language of the case before.
beforeEach(() => vi.resetModules())
afterEach(() => vi.unstubAllGlobals())

interface Shell {
  remembered?: string | null | Error
  system?: string | null | Error
}

function stubShell({ remembered = null, system = '' }: Shell) {
  const answer = async (value: unknown) => {
    if (value instanceof Error) throw value
    return value
  }
  const updateLang = vi.fn()
  // Does nothing until `initI18nLocale` registers its listener, which replaces it.
  let tell = (_: string) => {}
  const onLangChanged = (listener: typeof tell) => {
    tell = listener
  }
  vi.stubGlobal('desktopBridge', {
    lang: { getCurrentLang: () => answer(remembered), updateLang, onLangChanged },
    app: { getSystemLocale: () => answer(system) },
  })
  return { updateLang, tell: (language: string) => tell(language) }
}

it.each<[string, Shell, string, string[]]>([
  ['the remembered language', { remembered: 'en-us', system: 'zh-CN' }, 'en-us', []],
  ['the system language at the first start', { system: 'zh-TW' }, 'zh-cn', ['zh-cn']],
  ['English for an unnamed system language', { system: null }, 'en-us', ['en-us']],
  [
    'the page language when the shell fails',
    { remembered: new Error(), system: new Error() },
    'zh-cn',
    ['zh-cn'],
  ],
])('starts with %s', async (_, shell, language, reported) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Counts only when the shell's system locale call rejects; a null answer becomes an empty text
  // and ends as 'en-us'.
  vi.stubGlobal('navigator', { language: 'zh-HK' })
  const { updateLang } = stubShell(shell)
  const { getLang, initI18nLocale } = await import('./language')
  await initI18nLocale()
  expect(getLang()).toBe(language)
  expect(updateLang.mock.calls.flat()).toEqual(reported)
})

it('follows another window without telling the shell', async () => {
  const { updateLang, tell } = stubShell({ remembered: 'zh-cn' })
  const { getLang, initI18nLocale } = await import('./language')
  await initI18nLocale()
  tell('en-us')
  // No language of the app, so the listener ignores it and 'en-us' stays.
  tell('fr-fr')
  expect(getLang()).toBe('en-us')
  expect(updateLang).not.toHaveBeenCalled()
})
