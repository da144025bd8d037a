/*
 * Serves empty workbooks for download, one address for each template, and makes the workbook anew
 * for each request.
 */
import { writeTermSheet } from '../../src/common/term-sheet'
import type { Endpoints } from '../endpoints'
import { CAPACITY } from './termbases'

/**
 * The capacities are those that termbases enforce, so both change together. The recognition
 * template has no targets, as that glossary holds no translations.
 */
const templates = [
  { name: '术语库模板', capacity: CAPACITY.ordinary, isForDevice: false, hasTargets: true },
  { name: '翻译机行业定制术语库模板', capacity: CAPACITY.ITS, isForDevice: true, hasTargets: true },
  {
    name: '翻译机行业定制术语库模板-识别',
    capacity: CAPACITY.IAT,
    isForDevice: true,
    hasTargets: false,
  },
]

/** The workbooks that users fill with their terms. */
export function registerTemplates({ http }: Endpoints) {
  for (const { name, ...sheet } of templates) {
    // Percent-encoded once for two uses: the address, and the filename* parameter, which takes
    // encoded UTF-8 because the Chinese name can't stand in a header as it is.
    const file = encodeURIComponent(`${name}.xlsx`)
    http(`/web/${file}`, async () => {
      const workbook = await writeTermSheet({ ...sheet, terms: [] })
      return {
        headers: {
          'Content-Type': workbook.type,
          'Content-Disposition': `attachment; filename*=UTF-8''${file}`,
        },
        body: Buffer.from(await workbook.arrayBuffer()),
      }
    })
  }
}
