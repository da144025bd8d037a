import { strFromU8, unzipSync } from 'fflate'
import { type LangConfigV2, parseCatalogue } from './catalogue'

export async function downloadCatalogue(address: string): Promise<LangConfigV2> {
  const response = await fetch(address)
  if (!response.ok) throw new Error(`download failed: ${response.status}`)
  return readCatalogueZip(new Uint8Array(await response.arrayBuffer()))
}

/** Reads the archive's first JSON file. */
export function readCatalogueZip(zip: Uint8Array): LangConfigV2 {
  let found = false
  const files = unzipSync(zip, {
    filter: ({ name }) => {
      if (found || !/\.json$/i.test(name)) return false
      found = true
      return true
    },
  })
  const [file] = Object.values(files)
  if (!file) throw new Error('JSON File Not Found')
  return parseCatalogue(strFromU8(file))
}
