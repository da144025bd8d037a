import type glyphs from './glyphs.json'

/** The names that the icon font knows. */
export type GlyphName = keyof typeof glyphs
