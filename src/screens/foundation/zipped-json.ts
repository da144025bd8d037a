import { strFromU8, unzipSync } from 'fflate'

/** The text of the archive's first JSON file; undefined when it holds none. */
export function readZippedJson(zip: Uint8Array) {
  let found = false
  const files = unzipSync(zip, {
    filter: ({ name }) => {
      if (found || !/\.json$/i.test(name)) return false
      found = true
      return true
    },
  })
  const [file] = Object.values(files)
  return file && strFromU8(file)
}
