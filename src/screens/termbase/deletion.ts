import type { ApiReply } from '../foundation/request'

/** What the user is asked about before it is deleted. */
export interface Deletion {
  /** Answers nothing when the service knows nothing of what is deleted. */
  send: () => Promise<ApiReply | undefined>
  /** The list is to lose what was deleted, and its ticks; undefined: the service's answer got lost. */
  close: (isDeleted?: boolean) => void
  onOperationManaged: () => Promise<void>
}
