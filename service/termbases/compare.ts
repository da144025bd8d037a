import type { Term, TermTexts } from './termbases'

interface Candidate extends TermTexts {
  source: 'DATABASE' | 'UPLOAD'
  contentId?: string
  defaultSelected: boolean
}

/**
 * Sorts the terms of an import: those that can be stored as they are, and groups of those with one
 * source and several targets, of which the user keeps one. What is stored already is left out.
 */
export function compareTerms(found: TermTexts[], stored: Term[]) {
  const normalTerms: TermTexts[] = []
  const conflictGroups: Candidate[][] = []
  const bySource = new Map<string, Set<string>>()
  for (const { srcText, targetText } of found) {
    bySource.set(srcText, (bySource.get(srcText) ?? new Set()).add(targetText))
  }
  for (const [srcText, targets] of bySource) {
    const own = stored.filter(term => term.srcText === srcText)
    const fresh = [...targets].filter(target => !own.some(term => term.targetText === target))
    if (fresh.length === 0) continue
    if (own.length === 0 && fresh.length === 1) {
      normalTerms.push({ srcText, targetText: fresh[0]! })
      continue
    }
    const candidates = [
      ...own.map(term => ({ ...term, source: 'DATABASE' as const })),
      ...fresh.map(targetText => ({ srcText, targetText, source: 'UPLOAD' as const })),
    ]
    conflictGroups.push(
      candidates.map((candidate, place) => ({ ...candidate, defaultSelected: place === 0 })),
    )
  }
  return { normalTerms, conflictGroups }
}
