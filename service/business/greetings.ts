/*
 * Answers a settings query with the greeting for one language code, looked up in a fixed table.
 */
import type { Endpoints } from '../endpoints'
import { choice, filledText } from '../fields'
import { ok } from '../reply'

/** How a call with the earbuds begins, in the language of each listener. */
const greetings: Readonly<Record<string, string>> = {
  'ar-EG': 'مرحبًا، أستخدم سماعات الترجمة، فلنتحدث كلٌّ بلغته.',
  'cmn-Hans-CN': '你好，我正在使用翻译耳机，我们可以用各自的语言交谈。',
  'cmn-Hant-TW': '你好，我正在使用翻譯耳機，我們可以用各自的語言交談。',
  'de-DE':
    'Hallo, ich benutze Übersetzungskopfhörer. Wir können jeder in unserer Sprache sprechen.',
  'en-US': 'Hello, I am using translation earbuds, so we can each speak our own language.',
  'es-ES': 'Hola, uso auriculares de traducción: cada uno puede hablar en su idioma.',
  'fr-FR': "Bonjour, j'utilise des écouteurs de traduction : chacun peut parler sa langue.",
  'ja-JP': 'こんにちは。翻訳イヤホンを使っています。それぞれの言語で話しましょう。',
  'ko-KR': '안녕하세요. 통역 이어폰을 쓰고 있으니 각자의 언어로 이야기해요.',
  'ru-RU':
    'Здравствуйте, я пользуюсь наушниками-переводчиком: каждый может говорить на своём языке.',
}

export function registerGreetings({ business }: Endpoints) {
  business('/business/v1/querySettingText', ({ fields }) => {
    const key = choice(fields, 'settingKey', ['callTranslation'])
    const langCode = filledText(fields, 'langCode')
    // `hasOwn` keeps out names that objects inherit: `toString` as a code would otherwise find a
    // function.
    const text = Object.hasOwn(greetings, langCode) ? greetings[langCode] : undefined
    // The code `de-DE` gives `{ callTranslation: { 'de-DE': { text } } }`. One that the table
    // lacks, such as `it-IT`, gives `{ callTranslation: {} }`, which is an ok reply and not a
    // refusal.
    return ok({ [key]: text ? { [langCode]: { text } } : {} })
  })
}
