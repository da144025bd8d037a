import { type Fields, number } from './fields'
import { ok } from './reply'

/** One page of a list, as its request wants it. */
export function paged(all: object[], fields: Fields) {
  const [pageNumber, pageSize] = [number(fields, 'pageNumber'), number(fields, 'pageSize')]
  const start = (pageNumber - 1) * pageSize
  return ok(all.slice(start, start + pageSize), { total: all.length, pageSize, pageNumber })
}
