import { type InjectionKey, inject } from 'vue'
import { i18n } from './i18n'

/** From a picture's path in the catalogs to the address of the built file. */
export type AssetMap = Readonly<Record<string, string>>

/** Each window's page provides its asset map under this key. */
export const I18N_ASSETS_KEY: InjectionKey<AssetMap> = Symbol('i18n assets')

const SOURCE_ROOT = '../../../'

export const rawI18nAssets = import.meta.glob<string>('../../../assets/locales/**/*.{png,svg}', {
  eager: true,
  import: 'default',
  query: '?url&no-inline',
})

export const i18nAssets: AssetMap = Object.fromEntries(
  Object.entries(rawI18nAssets).map(([path, address]) => [
    path.replace(SOURCE_ROOT, '/src/'),
    address,
  ]),
)

export function useI18nAsset() {
  const assets = inject(I18N_ASSETS_KEY, i18nAssets)
  /** The address of the current language's picture; an empty text when there is none. */
  const localImg = (key: string) => assets[i18n.global.t(`image.${key}`)] ?? ''
  return { localImg }
}
