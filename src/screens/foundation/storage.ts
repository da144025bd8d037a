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
