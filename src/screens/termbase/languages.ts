import { useLangConfigStore } from '../translate'

/** Names of languages in the user's own; empty for a code that the catalogue lacks. */
export function useLanguageNames() {
  const catalogue = useLangConfigStore()
  const nameOf = (code: string) => catalogue.langCodeMap.get(code)?.langNameCN ?? ''
  const pairOf = ({ source, target }: { source: string; target: string }) =>
    `${nameOf(source)}-${nameOf(target)}`
  return { nameOf, pairOf }
}
