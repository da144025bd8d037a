import type { PolishStyle } from './protocol'

/** In the order of the menu, with the ends of their names' keys. */
export const polishStyles: { value: PolishStyle; label: string }[] = [
  { value: 'academic', label: 'Academic' },
  { value: 'formal', label: 'Formal' },
  { value: 'concise', label: 'Concise' },
  { value: 'colloquial', label: 'Colloquial' },
]

export const DEFAULT_STYLE: PolishStyle = 'colloquial'

/** What the pane shows: the translation, or what the polish in that style made of it. */
export type PolishView = 'original' | PolishStyle
