import { SUCCESS } from '@/common/speech-cloud-frame'
import type { ApiReply } from './client'

/** The service answered, and said no. What its code means to the user is the caller's to say. */
export class RefusalError extends Error {
  override name = 'RefusalError'

  constructor(
    readonly code: string,
    /** The service's own words; often empty. */
    reason?: string | null,
  ) {
    super(reason || '')
  }
}

/** What a reply brings; a refusal is raised as a `RefusalError`. */
export function dataOf<Data>({ code, desc, data }: ApiReply<Data>) {
  if (code !== SUCCESS) throw new RefusalError(code, desc)
  return data
}
