/*
 * Turns a zipped catalogue, fetched or already in memory, into a parsed one.
 */
import { readZippedJson } from '../../foundation/zipped-json'
import { type LangConfigV2, parseCatalogue } from './catalogue'

export async function downloadCatalogue(address: string): Promise<LangConfigV2> {
  const response = await fetch(address)
  // A 404 does not make fetch reject, so the status is checked before the body is unzipped.
  if (!response.ok) throw new Error(`download failed: ${response.status}`)
  return readCatalogueZip(new Uint8Array(await response.arrayBuffer()))
}

export function readCatalogueZip(zip: Uint8Array): LangConfigV2 {
  const json = readZippedJson(zip)
  if (json === undefined) throw new Error('JSON File Not Found')
  return parseCatalogue(json)
}
