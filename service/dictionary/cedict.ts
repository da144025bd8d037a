import { mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { cacheFolder } from '../folders'
import { CEDICT, type CedictTables, makeCedictTables } from './cedict-tables'
import { packageFileSize, wordRanks } from './packages'
import { SortedTable } from './sorted-table'

export type Script = 'simplified' | 'traditional'

export interface ChineseDictionary {
  /** The plainest English word for a Chinese one. */
  english(word: string): string | undefined
  /** The commonest Chinese word for an English word or short phrase, in lower case; names as written. */
  chinese(phrase: string): string | undefined
  /** A word in one of the two scripts, if the dictionary has it. */
  written(word: string, script: Script): string | undefined
  /** How rare a Chinese word is: the logarithm of its place among the commonest ones. */
  rarity(word: string): number
}

/** Raise it when the tables are made in another way. */
const TABLES_VERSION = 2

let dictionary: Promise<ChineseDictionary> | undefined

/** Opens the dictionary at its first use. */
export function chineseDictionary() {
  dictionary ??= loadDictionary().catch(error => {
    dictionary = undefined
    throw error
  })
  return dictionary
}

async function loadDictionary(): Promise<ChineseDictionary> {
  const ranks = await wordRanks('chinese')
  const rarityOf = (unranked: number) => (word: string) =>
    Math.log((ranks.get(word) ?? unranked) + 20)
  const { chinese, english } = await loadTables(rarityOf(30_000))
  return {
    english: word => chinese.find(word)?.[0],
    chinese: phrase => english.find(phrase)?.[0],
    written: (word, script) => chinese.find(word)?.[script === 'simplified' ? 1 : 2],
    // Far off, so that a chance neighbourhood of common words is not taken for a rare name.
    rarity: rarityOf(1_000_000),
  }
}

/** Making the tables takes a second or more, so the machine keeps them. */
async function loadTables(rarity: (word: string) => number): Promise<CedictTables> {
  const folder = join(cacheFolder(), `cedict-${TABLES_VERSION}-${await packageFileSize(CEDICT)}`)
  const read = async (name: string) => SortedTable.parse(await readFile(join(folder, name), 'utf8'))
  try {
    const [chinese, english] = await Promise.all([read('chinese.tsv'), read('english.tsv')])
    return { chinese, english }
  } catch {
    const tables = await makeCedictTables(rarity)
    await keepTables(folder, tables).catch(() => {})
    return tables
  }
}

async function keepTables(folder: string, tables: CedictTables) {
  await mkdir(folder, { recursive: true })
  for (const [name, table] of Object.entries(tables)) {
    const path = join(folder, `${name}.tsv`)
    const part = `${path}.${process.pid}`
    await writeFile(part, `${table}`)
    await rename(part, path)
  }
}
