import type { Endpoints } from '../endpoints'
import { filledText, records, text, texts } from '../fields'
import { ok } from '../reply'

/** The settings that follow a user from device to device: key and value, both texts. */
export function registerSettings({ business, store }: Endpoints) {
  const kept = store.keep('settings', (): Record<string, Record<string, string>> => ({}))

  business('/business/v1/user/querySettings', ({ fields, account }) => {
    const settings = kept.value[account.userid] ?? {}
    const keys = texts(fields, 'settingKeys').filter(key => Object.hasOwn(settings, key))
    return ok(keys.map(key => ({ key, value: settings[key] })))
  })

  business('/business/v1/user/updateSettings', ({ fields, account }) => {
    const changes = records(fields, 'settings').map(setting => [
      filledText(setting, 'key'),
      text(setting, 'value'),
    ])
    kept.value[account.userid] = {
      ...kept.value[account.userid],
      ...Object.fromEntries(changes),
    }
    kept.save()
    return ok()
  })
}
