const units = ['B', 'KB', 'MB', 'GB']

/** Such as "1.5 KB", with two decimals at most. */
export function formatSize(bytes: number) {
  const power = bytes < 1 ? 0 : Math.min(Math.floor(Math.log2(bytes) / 10), units.length - 1)
  return `${Number((bytes / 1024 ** power).toFixed(2))} ${units[power]}`
}
