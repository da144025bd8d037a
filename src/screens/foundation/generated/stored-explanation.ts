/** The explanation of terms that a text's record holds; nothing when it can't be read. */
export function readStoredExplanation(json: string) {
  let stored: Record<string, unknown>
  try {
    stored = Object(JSON.parse(json))
  } catch (error) {
    console.warn('The stored explanation can not be read:', error)
    return undefined
  }
  // Older records keep the text under other names.
  const { markdown, content, text, explanationId } = stored
  return {
    markdown: `${markdown || content || text || ''}`,
    explanationId: `${explanationId ?? ''}`,
  }
}
