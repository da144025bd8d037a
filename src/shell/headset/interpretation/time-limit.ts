export const wait = (milliseconds: number) =>
  new Promise<void>(resolve => setTimeout(resolve, milliseconds))

/** Settles when the work has settled, whatever came of it, or when the time is over. */
export async function waitAtMost(milliseconds: number, work: Promise<unknown>) {
  let timer: NodeJS.Timeout | undefined
  const limit = new Promise(resolve => {
    timer = setTimeout(resolve, Math.max(0, milliseconds))
  })
  await Promise.race([work.catch(() => {}), limit])
  clearTimeout(timer)
}
