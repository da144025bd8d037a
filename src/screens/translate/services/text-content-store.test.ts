// @vitest-environment happy-dom
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { aiPlatformConfig } from '@/common/speech-cloud-config'
import type { TextTranRecord } from '@/shell/bridge/contract'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { getAIAuthToken } from '../../foundation/speech-cloud/token'
import { useUserStore } from '../../foundation/user-store'
import { installFakeSpeechCloud, service, setReachable } from './fake-speech-cloud'
import { useLangConfigStore } from './lang-config-store'
import { useLangSelectionStore } from './lang-selection-store'
import { readLocalRecords } from './local-records'
import { useTextContentStore } from './text-content-store'
import { useTextTranRecordStore } from './text-record-store'

const errors = vi.hoisted(() => vi.fn())
vi.mock('../../foundation/toast', () => ({ toast: { error: errors, success: vi.fn() } }))

vi.mock('../../foundation/speech-cloud/token', async importOriginal => {
  const actual = await importOriginal<typeof import('../../foundation/speech-cloud/token')>()
  return { ...actual, getAIAuthToken: vi.fn(actual.getAIAuthToken) }
})

const NETWORK = '网络错误，请检查连接后重试'
const translation = service('textTrans')
const detection = service('langDetect')

function setUp() {
  const catalogue = useLangConfigStore()
  const languages = ['en-US', 'cmn-Hans-CN', 'ja-JP']
  for (const source of languages) {
    const relations = languages
      .filter(target => target !== source)
      .map(target => ({
        hostId: '1',
        targetLangCode: target,
        supportLLM: [source, target].includes('ja-JP') ? '0' : '1',
      }))
    catalogue.srcToTargetMap.set(source, relations)
  }
  return {
    content: useTextContentStore(),
    languages: useLangSelectionStore(),
    records: useTextTranRecordStore(),
  }
}

/** Types and waits until the request has gone out. */
async function type(text: string) {
  useTextContentStore().changeSrcText(text)
  await vi.advanceTimersByTimeAsync(1000)
}

const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

beforeEach(() => {
  localStorage.clear()
  localStorage.setItem('ai-platform-auth-token', 'visitor')
  vi.useFakeTimers()
  localStorage.setItem('ai-platform-auth-token-storage-time', `${Date.now()}`)
  errors.mockClear()
  installFakeSpeechCloud()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  setActivePinia(createPinia())
})

afterEach(() => disposePinia(getActivePinia()!))

describe('a translation', () => {
  it('goes out once, a second after the last key', async () => {
    const { content } = setUp()
    for (const text of ['你', '你好', '你好吗']) {
      content.changeSrcText(text)
      await wait(600)
    }
    expect(translation.requests()).toHaveLength(0)
    await wait(400)
    expect(translation.requests()).toHaveLength(1)
    expect(translation.last()).toMatchObject({
      t: '你好吗',
      type: 'data',
      l: false,
      c: {
        param: {
          source: ['lang-Auto'],
          target: 'en-US',
          token: 'visitor',
          llmparam: { usellm: true },
        },
      },
    })
  })

  it('grows segment by segment and ends in a record', async () => {
    const { content, languages } = setUp()
    await type('甲乙')
    const shown: string[] = []
    for (const [r, pgs] of [['A'], ['AB', 'true'], ['C'], ['CD', 'true']]) {
      translation.reply({ t: 'its', r, pgs, recoglangs: ['cmn-Hans-CN'] })
      shown.push(content.targetText)
    }
    expect(shown).toEqual(['A', 'AB', 'ABC', 'ABCD'])
    expect(content.isTranslating).toBe(true)
    translation.reply({ t: 'its', r: 'CDE', l: true })
    await wait(0)
    expect(content.isTranslating).toBe(false)
    expect(languages.autoDetectedSrcLang).toBe('cmn-Hans-CN')
    expect(readLocalRecords()).toMatchObject([
      { srcText: '甲乙', recogLangs: ['cmn-Hans-CN'], targetLang: 'en-US' },
    ])
  })

  it('is stored with the text that it was made from while the user types on', async () => {
    const { content } = setUp()
    await type('一')
    translation.reply({ t: 'its', r: 'One' })
    content.changeSrcText('一二')
    await wait(500)
    translation.reply({ t: 'its', r: 'One.', l: true })
    await wait(0)
    expect(readLocalRecords()).toMatchObject([{ srcText: '一', targetText: 'One.' }])
    expect(content.getRecordParams()).toMatchObject({ srcText: '一', targetText: 'One.' })

    await wait(500)
    translation.reply({ t: 'its', r: 'One two.', l: true })
    await wait(0)
    expect(readLocalRecords()).toMatchObject([{ srcText: '一二', targetText: 'One two.' }])
  })

  it('keeps its own record when another text takes its place before it ends', async () => {
    const { content, records } = setUp()
    await type('一')
    translation.reply({ t: 'its', r: 'One' })
    records.startNewRecord()
    content.changeSrcText('二')
    await wait(500)
    translation.reply({ t: 'its', r: 'One.', l: true })
    await wait(500)
    translation.reply({ t: 'its', r: 'Two.', l: true })
    await wait(0)
    expect(readLocalRecords().map(({ targetText }) => targetText)).toEqual(['Two.', 'One.'])
    expect(records.currentRecord?.targetText).toBe('Two.')
  })

  it('flips the target once when the text is in it already, without counting twice', async () => {
    const { content, languages } = setUp()
    await type('Hello')
    translation.reply({ t: 'its', r: 'Hello', recoglangs: ['en-US'] })
    await wait(1000)
    expect(languages.targetLang).toBe('cmn-Hans-CN')
    expect(translation.requests()).toHaveLength(2)
    // A service that always takes the text for the target's language must not be asked for ever.
    translation.reply({ t: 'its', r: '你好', recoglangs: ['cmn-Hans-CN'], l: true })
    await wait(20_000)
    expect(content.targetText).toBe('你好')
    expect(languages.targetLang).toBe('cmn-Hans-CN')
    expect(translation.requests()).toHaveLength(2)
    expect(errors).not.toHaveBeenCalled()
    expect(localStorage.getItem('translate_trigger_count')).toBe('1')
  })

  it('sends nothing for blanks and empties the translation', async () => {
    const { content } = setUp()
    await type('一')
    translation.reply({ t: 'its', r: 'One', l: true })
    await type('  ')
    expect(translation.requests()).toHaveLength(1)
    expect(content.targetText).toBe('')
    expect(content.isTranslating).toBe(false)
  })
})

describe('when the service fails', () => {
  it('turns to the normal model after eight silent seconds, and replaces the text whole', async () => {
    const { content } = setUp()
    await type('一')
    translation.reply({ t: 'its', r: 'Unfinished' })
    await wait(7999)
    expect(translation.requests()).toHaveLength(1)
    await wait(1)
    expect(translation.last()?.c.param).toMatchObject({ llmparam: { usellm: false } })
    expect(translation.connections()).toBe(2)
    translation.reply({ t: 'its', r: 'One' })
    translation.reply({ t: 'its', r: 'One.', l: true })
    expect(content.targetText).toBe('One.')
    expect(errors).not.toHaveBeenCalled()
  })

  it.each([
    ['silence', { model: 'normal' }, undefined, 8000, [NETWORK]],
    ['an error', { model: 'normal' }, { c: '999999', d: 'Busy' }, 0, [NETWORK]],
    ['an unsupported language', {}, { c: '020002', d: 'No' }, 0, ['该语种暂不支持']],
    ['sensitive words', {}, { c: '000014', d: 'No' }, 0, ['内容包含敏感词，暂不支持翻译']],
    ['an unknown language', {}, { recoglangs: ['tlh'] }, 0, [NETWORK]],
  ])('tells %s once and stops', async (_, { model }: { model?: string }, reply, time, messages) => {
    const { content } = setUp()
    if (model === 'normal') content.changeTransModel('normal')
    await type('一')
    if (reply) translation.reply({ t: 'its', r: 'x', ...reply })
    await wait(time)
    expect(content.isTranslating).toBe(false)
    await wait(20_000)
    expect(errors.mock.calls.map(([text]) => text)).toEqual(messages)
    expect(translation.requests()).toHaveLength(1)
  })

  it('leaves no translation beside a text that it was not made from', async () => {
    const { content } = setUp()
    content.changeTransModel('normal')
    await type('一')
    translation.reply({ t: 'its', r: 'One', l: true })
    await type('二')
    expect(content.targetText).toBe('One')
    await wait(8000)
    expect(content.targetText).toBe('')
    await type('三')
    translation.reply({ t: 'its', r: 'Thr' })
    await wait(8000)
    expect(content.targetText).toBe('Thr')
  })

  it('translates although the storage is full', async () => {
    const { content } = setUp()
    const storing = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new DOMException('Full', 'QuotaExceededError')
    })
    await type('一')
    translation.reply({ t: 'its', r: 'One', l: true })
    await wait(0)
    storing.mockRestore()
    expect([content.targetText, content.isTranslating]).toEqual(['One', false])
  })

  it('tells a signed-out user only once that no part of the service answers', async () => {
    const { content } = setUp()
    localStorage.removeItem('ai-platform-auth-token')
    await type('一')
    await wait(60_000)
    expect(content.isTranslating).toBe(false)
    expect(errors).toHaveBeenCalledOnce()
  })

  it('tells a cut connection once, and the next try works', async () => {
    const { content } = setUp()
    content.changeTransModel('normal')
    await type('一')
    translation.drop()
    expect(content.isTranslating).toBe(false)
    await wait(20_000)
    expect(errors).toHaveBeenCalledOnce()
    await type('一二')
    translation.reply({ t: 'its', r: 'One two', l: true })
    expect(content.targetText).toBe('One two')
  })

  it('gives up a connection that is not made within five seconds', async () => {
    const { content } = setUp()
    setReachable(false)
    await type('一')
    await wait(4999)
    expect(content.isTranslating).toBe(true)
    await wait(1)
    expect(content.isTranslating).toBe(false)
    expect(errors).toHaveBeenCalledOnce()
  })

  it('gives up also when the connection has failed before the token came', async () => {
    const { content } = setUp()
    setReachable(false)
    vi.mocked(getAIAuthToken).mockReturnValueOnce(
      new Promise(resolve => setTimeout(resolve, 10_000, '')),
    )
    await type('一')
    await wait(20_000)
    expect(content.isTranslating).toBe(false)
    expect(errors).toHaveBeenCalledOnce()
  })

  it('tells a refused connection at once', async () => {
    const { content } = setUp()
    setReachable(false)
    await type('一')
    translation.drop()
    expect(content.isTranslating).toBe(false)
    await wait(20_000)
    expect(errors).toHaveBeenCalledOnce()
  })

  it('tells at the first text that the deployment lacks its address', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    vi.spyOn(aiPlatformConfig, 'textTrans', 'get').mockImplementation(() => {
      throw new Error('Missing TEXT_TRANSLATION_WS_URL')
    })
    const { content } = setUp()
    expect(errors).not.toHaveBeenCalled()
    await type('你好')
    expect(errors.mock.calls).toEqual([[NETWORK]])
    expect(content.isTranslating).toBe(false)
    vi.restoreAllMocks()
  })

  it('says nothing of a text that was cleared meanwhile', async () => {
    const { content } = setUp()
    await type('一')
    content.clearSrcText()
    await wait(0)
    translation.reply({ t: 'its', r: 'One', l: true })
    translation.reply({ c: '000014', d: 'No' })
    await wait(20_000)
    expect(content.targetText).toBe('')
    expect(errors).not.toHaveBeenCalled()
    expect(readLocalRecords()).toEqual([])
  })
})

describe('a chosen source language', () => {
  it.each([
    ['the same', ['en-US'], 'ja-JP', 'en-US', ''],
    ['another one', ['cmn-Hans-CN'], 'ja-JP', 'en-US', 'cmn-Hans-CN'],
    ['none, into Chinese', [], 'cmn-Hans-CN', 'en-US', ''],
    ['none, into another language', [], 'ja-JP', 'cmn-Hans-CN', ''],
  ])('is translated after detection finds %s', async (_, found, target, source, suggestion) => {
    const { content, languages } = setUp()
    languages.changeTargetLang(target)
    languages.changeSrcLang('en-US')
    await type('Hello')
    expect(translation.requests()).toHaveLength(0)
    detection.reply({ t: 'langrecog', recoglangs: found })
    await wait(0)
    expect(translation.last()?.c.param).toMatchObject({ source: [source], target })
    expect(languages.unAutoDetectedSrcLang).toBe(suggestion)
    expect(content.isTranslating).toBe(suggestion === '')
    content.clearSrcText()
    await wait(0)
    expect(languages.unAutoDetectedSrcLang).toBe('')
  })

  it.each([
    ['stays silent', () => wait(8000)],
    ['breaks off', async () => detection.drop()],
    ['refuses', async () => detection.reply({ c: '999999', d: 'Busy' })],
  ])('ends with one message when detection %s', async (_, fail) => {
    const { content, languages } = setUp()
    languages.changeSrcLang('ja-JP')
    await type('Hello')
    await fail()
    await wait(0)
    expect(content.isTranslating).toBe(false)
    await wait(20_000)
    expect(errors).toHaveBeenCalledOnce()
    expect(translation.requests()).toHaveLength(0)
  })

  it('keep the page when their login has run out, until somebody else signs in', async () => {
    const { content } = setUp()
    const user = useUserStore()
    user.$patch({ isLoggedIn: true, owner: 'me' })
    await nextTick()
    content.changeSrcText('一')
    await nextTick()
    user.expire()
    await wait(2000)
    expect(content.srcText).toBe('一')
    expect(translation.requests()).toHaveLength(1)
    user.$patch({ isLoggedIn: true, owner: 'me' })
    await nextTick()
    expect(content.srcText).toBe('一')
    user.owner = 'somebody else'
    await nextTick()
    expect(content.srcText).toBe('')
  })
})

describe('records', () => {
  const record = {
    recordId: 'old',
    srcLang: 'ja-JP',
    recogLangs: null,
    targetLang: 'cmn-Hans-CN',
    srcText: '古い',
    targetText: '旧的',
  } as TextTranRecord

  it.each([
    ['within the pause after typing', 500],
    ['while a translation runs', 2000],
  ])('opens %s without translating or losing it', async (_, time) => {
    const { content, languages, records } = setUp()
    content.changeSrcText('新')
    await wait(time)
    const sent = translation.requests().length
    records.changeCurrentRecordId(record.recordId)
    content.restoreRecord(record)
    await nextTick()
    translation.reply({ t: 'its', r: 'New', l: true })
    await wait(20_000)
    expect(translation.requests()).toHaveLength(sent)
    expect(detection.requests()).toHaveLength(0)
    expect([content.srcText, content.targetText]).toEqual(['古い', '旧的'])
    expect([languages.srcLang, languages.targetLang]).toEqual(['ja-JP', 'cmn-Hans-CN'])
    expect(records.currentRecordId).toBe('old')
    expect(content.isTranslating).toBe(false)
    expect(errors).not.toHaveBeenCalled()
    content.changeSrcText('古いもの')
    expect(content.getRecordParams()).toMatchObject({ srcText: '古い', targetText: '旧的' })
  })
})

describe('signed-out users', () => {
  it('are asked to sign in from the fifth translation of a day on, until they decline', async () => {
    setUp()
    vi.setSystemTime('2025-03-07T10:00:00Z')
    localStorage.setItem('ai-platform-auth-token-storage-time', `${Date.now()}`)
    const dialog = useAuthDialog()
    const asked: boolean[] = []
    for (const text of '一二三四五六七') {
      await type(text)
      asked.push(dialog.visible)
      if (text === '六') dialog.close()
    }
    expect(asked).toEqual([false, false, false, false, true, true, false])
    vi.setSystemTime('2025-03-08T00:00:00Z')
    localStorage.setItem('ai-platform-auth-token-storage-time', `${Date.now()}`)
    await type('八')
    expect(dialog.visible).toBe(false)
    expect(localStorage.getItem('translate_trigger_count')).toBe('1')
  })

  it('lose the page when they have just signed out', async () => {
    const { content, languages } = setUp()
    const user = useUserStore()
    user.$patch({ isLoggedIn: true, owner: 'me' })
    await nextTick()
    languages.changeTargetLang('ja-JP')
    content.changeSrcText('一')
    await nextTick()
    user.logout()
    await wait(2000)
    expect([content.srcText, languages.targetLang]).toEqual(['', 'en-US'])
    expect(translation.requests()).toHaveLength(0)
  })
})
