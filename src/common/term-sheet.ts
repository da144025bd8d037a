import writeExcelFile, { type SheetData } from 'write-excel-file/universal'

interface TermSheet {
  terms: { srcText?: string | null; targetText?: string | null }[]
  /** Terms that the termbase holds. */
  capacity: number
  /** For the termbase of a translator device, which takes shorter terms. */
  isForDevice: boolean
  /** False for a glossary of single terms. */
  hasTargets: boolean
}

/** Rows above the first term. */
export const HEADER_ROWS = 4
const NOTES_COLUMNS = 16
/** Points. */
const NOTES_ROW_HEIGHT = 57.75

const lengthNote = {
  device:
    '1.请在原文和译文中输入您需要上传的术语对内容，请您注意当前的术语对不支持篇章级的术语对照，原文最低不少于 2 个字符，最多不超过 10 个字符；译文最多不超过 50 个字符；',
  ordinary:
    '1.请在原文和译文中输入您需要上传的术语对内容，请您注意当前的术语对不支持篇章级的术语对照，单条原文和译文的字符数上限为10字符数，英文为4个单词，超出将会自动截断；',
}

const notes = ({ capacity, isForDevice }: TermSheet) =>
  [
    '模板说明：',
    lengthNote[isForDevice ? 'device' : 'ordinary'],
    `2.每个术语库支持${capacity}条术语对，超出将会自动截断，在此表格中超过${capacity + HEADER_ROWS}行以后的术语将无法上传至术语库；`,
    '3.请您尽可能避免重复的术语对，上传后我们将为您自动筛选重复的术语对并仅保留一对有效数据；（相同的术语对指的是：原文和译文均相同的术语对）',
    '4.术语库暂不支持emoji等特殊字符，上传时会自动进行过滤；',
    '5.以下为导出的术语库具体内容；',
  ].join('\n')

/** Terms as a workbook that the service takes back: notes, a header, then one term a row from row 5. */
export function writeTermSheet(sheet: TermSheet): Promise<Blob> {
  const { terms, hasTargets } = sheet
  // Marked as text, so that no program takes a term that begins with "=" for a formula.
  const cell = (text?: string | null) => (text ? { value: text, type: String } : null)
  const pair = (source?: string | null, target?: string | null) =>
    hasTargets ? [cell(source), cell(target)] : [cell(source)]

  const covered = Array<null>(NOTES_COLUMNS).fill(null)
  const data: SheetData = [
    [
      {
        value: notes(sheet),
        type: String,
        fontWeight: 'bold',
        textColor: '#FF0000',
        wrap: true,
        alignVertical: 'center',
        columnSpan: NOTES_COLUMNS,
        rowSpan: HEADER_ROWS - 1,
      },
      ...covered.slice(1),
    ],
    covered,
    // The cells below the notes are theirs, so the one beside them sets the height.
    [...covered, { value: undefined, height: NOTES_ROW_HEIGHT }],
    pair('原文', '译文'),
    ...terms.map(({ srcText, targetText }) => pair(srcText, targetText)),
  ]
  const columns = (hasTargets ? [27.5, 27.5, 42.5] : [55]).map(width => ({ width }))
  return writeExcelFile(data, { sheet: 'Sheet1', columns }).toBlob()
}
