import { store } from '../../foundation/storage'

const DATE_KEY = 'translate_trigger_date'
const COUNT_KEY = 'translate_trigger_count'
const DISMISSED_KEY = 'translate_login_dismissed_date'
const FREE_TRANSLATIONS = 4

const today = () => new Date().toISOString().slice(0, 10)

/** Counts a signed-out user's translation; true when it is time to ask for a sign-in. */
export function countTranslation() {
  const date = today()
  if (localStorage.getItem(DISMISSED_KEY) === date) return false
  const isSameDay = localStorage.getItem(DATE_KEY) === date
  const count = (isSameDay ? Number(localStorage.getItem(COUNT_KEY)) || 0 : 0) + 1
  store(DATE_KEY, date)
  store(COUNT_KEY, `${count}`)
  return count > FREE_TRANSLATIONS
}

/** The user doesn't want to be asked again today. */
export function dismissSignInPrompt() {
  store(DISMISSED_KEY, today())
}
