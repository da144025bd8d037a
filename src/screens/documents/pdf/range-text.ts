/** Most pages and ranges in one text. */
const MAX_RANGE_PAIRS = 100

/** Makes a list of pages and page ranges of what was typed, such as "1-3,5"; no page is above the limit. */
export function cleanRangeText(typed: string, lastPage: number) {
  return typed
    .replaceAll('，', ',')
    .replace(/[^0-9,-]/g, '')
    .replace(/-+/g, '-')
    .replace(/^-/, '')
    .replace(/,-/g, ',')
    .replace(/(\d+-\d+)-/g, '$1,')
    .replace(/,+/g, ',')
    .replace(/\d+/g, digits => {
      const page = Number(digits)
      if (page === 0) return '1'
      return page > lastPage ? `${lastPage}` : digits
    })
    .split(',')
    .slice(0, MAX_RANGE_PAIRS)
    .join(',')
}
