import { expect, it } from 'vitest'
import { fittingName } from './file-name'

it.each([
  ['report.pdf', 'report.pdf'],
  ['....mp3', 'download.mp3'],
  ['', 'download'],
  ['a/b: "c".docx', 'a_b_ _c_.docx'],
  ['Mr. Con.mp3', 'Mr. Con.mp3'],
  ['con.mp3', '_con.mp3'],
  ['aux.report.docx', '_aux.report.docx'],
  [`${'词'.repeat(90)}.mp3`, `${'词'.repeat(66)}.mp3`],
])('calls %j %s', (name, file) => {
  expect(fittingName(name)).toBe(file)
})
