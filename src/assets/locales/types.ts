export interface TextTree {
  [key: string]: string | TextTree
}

/** The texts and per-locale pictures of one feature area in one language. */
export interface LocaleModule {
  message: TextTree
  image?: TextTree
  video?: TextTree
}

/** Everything that one language shows. */
export type LocaleTree = Required<LocaleModule>
