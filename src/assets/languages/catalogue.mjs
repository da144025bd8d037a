/** Languages outside the large model go into and out of these only. */
const HUBS = ['cmn-Hans-CN', 'en-US']
const HOST = '1'

/** Lays a list of languages out in the form in which the service publishes its catalogue. */
export function createCatalogue({ voices, largeModel, languages }) {
  function relation(source, target) {
    const supported = largeModel.includes(source) && largeModel.includes(target)
    if (!supported && !HUBS.includes(source) && !HUBS.includes(target)) return []
    return [{ slc: source, tlc: target, spl: supported ? '1' : '0', hi: HOST }]
  }

  const codes = languages.map(({ code }) => code)
  return {
    dp: '',
    hs: [],
    ls: languages.map(({ code, zh, initial, en, voices: tc = '' }) => ({
      lc: code,
      attr: { zh_CN: { ln: zh, i: initial }, en: { ln: en, i: en[0] } },
      spt: tc !== '',
      tc,
    })),
    tcm: Object.fromEntries(
      Object.entries(voices).map(([key, sk]) => [
        key,
        { se: 50, path: '/v3/tts/tts', hi: HOST, sk },
      ]),
    ),
    rs: codes.flatMap(source =>
      codes.filter(target => target !== source).flatMap(target => relation(source, target)),
    ),
  }
}
