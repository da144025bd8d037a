import { expect, it } from 'vitest'
import { cutText } from './cut-text'
import { formatDateToSecend, formatSeconds, getFileSize } from './format'
import { formatTime } from './player/format-time'
import { getDirectionStyle, isRTL, languageTag } from './text-direction'

it.each([
  [0, '0B'],
  [1023, '1023B'],
  [1024, '1KB'],
  [1536, '1.5KB'],
  [1024 ** 2 - 1, '1024KB'],
  [1024 ** 2, '1MB'],
  [5 * 1024 ** 3, '5120MB'],
  [undefined, '0B'],
  [null, '0B'],
])('writes %s bytes as %s', (bytes, text) => {
  expect(getFileSize(bytes)).toBe(text)
})

it.each([
  ['ab', 1, 'a'],
  ['a👍', 2, 'a'],
  ['a👨‍👩‍👧b', 8, 'a'],
  ['a👨‍👩‍👧b', 9, 'a👨‍👩‍👧'],
  ['🎉ab', 1, ''],
])('cuts %s at %i without breaking a character', (text, limit, kept) => {
  expect(cutText(text, limit)).toBe(kept)
})

it.each([
  [59.9, '00:59'],
  [3600, '01:00:00'],
  [360_000, '100:00:00'],
  [-5, '00:00'],
])('writes %d seconds as %s', (seconds, text) => {
  expect(formatSeconds(seconds)).toBe(text)
})

it('tells the times of players in minutes, however many', () => {
  expect([0, 9.9, 61, 3725].map(formatTime)).toEqual(['00:00', '00:09', '01:01', '62:05'])
})

it('writes a local date to the second', () => {
  expect(formatDateToSecend(new Date(2024, 2, 5, 7, 8, 9).getTime())).toBe('2024-03-05 07:08:09')
})

it('knows the languages that run from right to left', () => {
  const rightToLeft = ['ar_SA', ' he-IL ', 'AR-sa', 'ug-CN', 'uyghur-CN', 'kk-CN']
  const leftToRight = ['kk', 'kk-KZ', 'en-US', 'lang-Auto', '']
  expect([...rightToLeft, ...leftToRight].filter(isRTL)).toEqual(rightToLeft)
  expect(getDirectionStyle('fa-IR')).toEqual({ direction: 'rtl', textAlign: 'right' })
})

it('calls languages as voices and fonts know them', () => {
  const codes = ['cmn-Hans-CN', 'ja_JP', 'tibetan-CN', 'uyghur-CN', 'lang-Auto', '']
  expect(codes.map(languageTag)).toEqual([
    'zh-Hans-CN',
    'ja-JP',
    'bo-CN',
    'ug-CN',
    undefined,
    undefined,
  ])
})
