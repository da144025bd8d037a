import { strFromU8, unzipSync } from 'fflate'

/** Pages of a PDF, and of an Office document that states them; everything else counts as one page. */
export function countPages(content: Buffer) {
  if (content.subarray(0, 5).toString('latin1') === '%PDF-') {
    return content.toString('latin1').match(/\/Type\s*\/Page(?![a-z])/gi)?.length || 1
  }
  try {
    const properties = 'docProps/app.xml'
    const parts = unzipSync(content, { filter: ({ name }) => name === properties })
    const stated = parts[properties] && strFromU8(parts[properties])
    const [, pages] = /<(?:Pages|Slides)>(\d+)</.exec(stated ?? '') ?? []
    return Number(pages) || 1
  } catch {
    return 1
  }
}
