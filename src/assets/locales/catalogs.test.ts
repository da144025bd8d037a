import { describe, expect, it } from 'vitest'
import { createI18n } from 'vue-i18n'
import { enUS, type TextTree, zhCN } from '.'

const placeholder = /\{(\w+)\}/g

function leaves(tree: TextTree, prefix = ''): [key: string, text: string][] {
  return Object.entries(tree).flatMap(([name, value]) =>
    typeof value === 'string' ? [[prefix + name, value]] : leaves(value, `${prefix}${name}.`),
  )
}

const texts = { 'zh-cn': new Map(leaves(zhCN.message)), 'en-us': new Map(leaves(enUS.message)) }
const placeholders = (text = '') => [...text.matchAll(placeholder)].map(([, name]) => name).sort()

describe('the two languages', () => {
  it('hold the same texts with the same placeholders', () => {
    const outline = (locale: keyof typeof texts) =>
      Object.fromEntries([...texts[locale]].map(([key, text]) => [key, placeholders(text)]))
    expect(outline('en-us')).toEqual(outline('zh-cn'))
  })

  it.each(['image', 'video'] as const)('hold the same %s files, each its own', kind => {
    const files = (tree: TextTree, locale: string) =>
      leaves(tree).map(([key, path]) => [key, path.replace(`/${locale}/`, '/*/')])
    expect(files(enUS[kind], 'en-us')).toEqual(files(zhCN[kind], 'zh-cn'))
  })
})

describe.each(['zh-cn', 'en-us'] as const)('the %s texts', locale => {
  const i18n = createI18n({
    legacy: false,
    locale,
    fallbackLocale: 'zh-cn',
    messages: { 'zh-cn': { message: zhCN.message }, 'en-us': { message: enUS.message } },
  })

  it('show as they are written', () => {
    const shown = [...texts[locale]].map(([key, text]) => {
      const names = placeholders(text)
      return [
        key,
        i18n.global.t(`message.${key}`, Object.fromEntries(names.map(name => [name, `<${name}>`]))),
      ]
    })
    const written = [...texts[locale]].map(([key, text]) => [
      key,
      text.replace(placeholder, '<$1>'),
    ])
    expect(shown).toEqual(written)
  })

  it('show nothing for a value that is not given', () => {
    const shown = [...texts[locale].keys()].map(key => [key, i18n.global.t(`message.${key}`)])
    const written = [...texts[locale]].map(([key, text]) => [key, text.replace(placeholder, '')])
    expect(shown).toEqual(written)
  })
})
