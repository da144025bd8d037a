/** "to learn (a skill); to study" → "learn" */
export function plainWord(sense: string) {
  // Brackets go first, or a comma or semicolon inside them would cut off the words that follow.
  const open = /[([]/.test(sense)
    ? sense
        .replace(/\([^)]*\)|\[[^\]]*\]/g, ' ')
        .replace(/ {2,}/g, ' ')
        .trim()
    : sense
  return open
    .replace(/[;,\p{Script=Han}].*/u, '')
    .replace(/^ *(to |an? |the )?/i, '')
    .replace(/(( municipality| sb| sth| one's| etc| or)+| +| ?!| \.{3})$/, '')
}
