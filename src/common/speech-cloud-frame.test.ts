import { describe, expect, it } from 'vitest'
import { decodeFrame, encodeFrame, readReply } from './speech-cloud-frame'

describe('speech cloud frame', () => {
  it('counts the bytes of the header, not its characters', () => {
    const frame = encodeFrame({ t: '翻译' }, new Uint8Array([1, 2, 3]))
    expect(new DataView(frame.buffer).getUint32(0)).toBe('{"t":""}'.length + 6)
    expect(decodeFrame(frame)).toEqual({
      header: { t: '翻译' },
      payload: new Uint8Array([1, 2, 3]),
    })
  })

  it('reads a frame that lies inside a larger buffer', () => {
    const frame = encodeFrame({ cid: 'a' }, new Uint8Array([7]))
    const buffer = new Uint8Array(frame.length + 10)
    buffer.set(frame, 5)
    const { header, payload } = decodeFrame(buffer.subarray(5, 5 + frame.length))
    expect(header).toEqual({ cid: 'a' })
    expect([...payload]).toEqual([7])
  })

  it.each([
    ['no length', new Uint8Array([0, 0, 1]), 'Frame too short'],
    ['half a header', encodeFrame({ cid: 'abc' }).slice(0, -2), 'Incomplete frame'],
    ['a header that is no object', encodeFrame([1]), 'Frame header is not an object'],
  ])('refuses %s', (_, message, error) => {
    expect(() => decodeFrame(message)).toThrow(error)
  })

  it('fills in what a reply leaves out or gets wrong', () => {
    const reply = readReply({ cid: 'a', pgs: 'true', recoglangs: ['ja-JP', null], l: 'yes' })
    expect(reply).toMatchObject({ cid: 'a', d: '', l: false, pgs: true, recoglangs: ['ja-JP'] })
    expect(reply.r).toBeUndefined()
  })
})
