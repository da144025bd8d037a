/*
 * Checks the glosses and the language detection from end to end, with the installed dictionaries
 * and word lists instead of mocks. The expected texts therefore depend on that data as well as on
 * the code, and other data may change them.
 */
import { describe, expect, it } from 'vitest'
import { detectLanguage } from './detect'
import { glossSentences } from './gloss'

describe('word-for-word glosses', () => {
  it.each([
    [
      'cmn-Hans-CN',
      'en-US',
      '我的妈妈是老师，她在学校工作。',
      'My mum is teacher, she at school work.',
    ],
    ['cmn-Hans-CN', 'en-US', '价格是25.5元！\n你好', 'Price is 25.5 yuan!\nHello'],
    ['cmn-Hant-TW', 'en-US', '會議明天開始', 'Meeting tomorrow begin'],
    ['cmn-Hans-CN', 'en-US', '我用Python写程序', 'I use Python write program'],
    ['en-US', 'cmn-Hans-CN', "It's a small dog, isn't it?", '它是小狗，不是它？'],
    ['en-US', 'cmn-Hans-CN', 'She bought two books for $4.50.', '她买两书为$4.50。'],
    ['en-US', 'cmn-Hans-CN', 'Dr Xqzvt lives in Beijing', 'Dr Xqzvt生活在北京'],
    ['en-US', 'cmn-Hans-CN', 'Come at 3:30 pm', '来在下午3点30分'],
    ['en-US', 'cmn-Hant-TW', 'The computer is new.', '電腦是新。'],
    ['fr-FR', 'cmn-Hans-CN', 'Bonjour, je veux un café.', '你好，我要咖啡。'],
    ['ja-JP', 'en-US', '今日は天気がいいです。', 'Today weather good is.'],
    ['de-DE', 'es-ES', 'Guten Morgen, mein Freund!', 'Buenos días, mi amigo!'],
  ])('%s → %s: %s', async (source, target, text, gloss) => {
    // The glosses come one for each sentence and carry their own spacing, so they are joined with
    // nothing between.
    expect((await glossSentences(text, source, target)).join('')).toBe(gloss)
  })

  // The notice replaces all the glosses: one item with the whole text, not one for each sentence.
  it('says so when it knows too little', async () => {
    expect(await glossSentences('สวัสดี', 'th-TH', 'en-US')).toEqual([
      '[Not translated: no local dictionary] สวัสดี',
    ])
  })
})

// Mixed texts test the weights: the Chinese row has 7 Han characters against 6 Latin letters at
// 0.3 each, which is 1.8.
it.each([
  ['Where is the station?', 'en-US'],
  ['Je voudrais un café', 'fr-FR'],
  ['我用iPhone打电话给你', 'cmn-Hans-CN'],
  ['會議將於明天開始', 'cmn-Hant-TW'],
  ['今日は天気がいい', 'ja-JP'],
  ['привіт світе', 'uk-UA'],
  ['12345 !', undefined],
])('detects the language of "%s"', async (text, language) => {
  expect(await detectLanguage(text)).toBe(language)
})
