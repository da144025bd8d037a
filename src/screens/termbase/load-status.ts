/** How far a list has come. */
export const LoadStatus = { loading: 0, loaded: 1, failed: 2 } as const
export type LoadStatus = (typeof LoadStatus)[keyof typeof LoadStatus]
