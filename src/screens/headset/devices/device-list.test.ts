// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'

/**
 * `vi.mock` calls are moved above the rest of the module, so the functions they use must be
 * hoisted too.
 */
const service = vi.hoisted(() => ({ list: vi.fn(), detail: vi.fn() }))
vi.mock('../../foundation/api/devices', () => ({ fetchDeviceList: service.list }))
vi.mock('./api', () => ({ fetchDeviceDetail: service.detail }))
const { useDeviceList } = await import('./device-list')
const { i18n } = await import('../../foundation/locales/i18n')

it('keeps the order of the list, and only what the latest load brings', async () => {
  const reply = (data: unknown, code = '000000') => ({ code, desc: '', data })
  // Collects the resolvers, so that the test decides in which order the two loads are answered.
  const answers: ((reply: unknown) => void)[] = []
  service.list.mockImplementation(() => new Promise(resolve => answers.push(resolve)))
  service.detail.mockImplementation(async (deviceId: string) => {
    // The first device answers last, which would put it behind 'quick' if the order of arrival
    // counted.
    if (deviceId === 'slow') await new Promise(resolve => setTimeout(resolve, 20))
    return deviceId === 'refused' ? reply(null, '1') : reply({ deviceId })
  })
  const { devices, pageState, loadDeviceList } = useDeviceList()
  const loads = [loadDeviceList(), loadDeviceList()]
  const listed = ['slow', 'refused', 'quick'].map(deviceId => ({ deviceId }))
  answers[1]?.(reply(listed))
  await loads[1]
  // The older load is refused only after the newer one has finished; the state must remain
  // 'loaded'.
  answers[0]?.(reply(null, '1'))
  await loads[0]
  expect(pageState.value).toBe('loaded')
  // The device whose details are refused drops out without failing the others.
  expect(devices.value.map(({ deviceId }) => deviceId)).toEqual(['slow', 'quick'])
})

it('asks for the details again in another language', async () => {
  service.list.mockReset().mockResolvedValue({ code: '000000', desc: '', data: [] })
  const { pageState } = useDeviceList()
  // Nothing here calls `loadDeviceList`; the change of locale alone has to start the load.
  i18n.global.locale.value = i18n.global.locale.value === 'zh-cn' ? 'en-us' : 'zh-cn'
  await vi.waitFor(() => expect(pageState.value).toBe('loaded'))
})
