/** The texts that are stored as a list; none where there is no such list. */
export function storedTexts(key: string): string[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
    return Array.isArray(stored) ? stored.filter(text => typeof text === 'string') : []
  } catch {
    return []
  }
}

/** Stores a text for the next time. A full storage holds up nobody: answers whether there was room. */
export function store(key: string, text: string) {
  try {
    localStorage.setItem(key, text)
    return true
  } catch (error) {
    console.warn(`No room to store ${key}:`, error)
    return false
  }
}
