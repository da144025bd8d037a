/** Under test control nothing leaves the application: what it would have opened is noted here. */
export const underTest = process.env.APP_TEST === '1' && process.send !== undefined

export const opened = {
  links: [] as string[],
  paths: [] as string[],
}
