/** Nothing was heard of the list yet, it came, or the last load failed. */
export type ListState = 'waiting' | 'known' | 'failed'
