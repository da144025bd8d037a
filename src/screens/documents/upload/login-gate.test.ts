// @vitest-environment happy-dom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { useAuthDialog } from '../../foundation/auth-dialog'
import { useUserStore } from '../../foundation/user-store'
import { useLoginGate } from './login-gate'
import type { PickedFile } from './picked-file'

// Nobody signed in beforehand means that whoever logs in gets the file; a former owner gets it
// back only as the same owner, and for another one it is dropped.
it.each([
  ['nobody', 'me', ['a.docx']],
  ['me', 'me', ['a.docx']],
  ['me', 'somebody else', []],
])('gives the file that was picked after the login of %s to %s', async (former, next, expected) => {
  setActivePinia(createPinia())
  const user = useUserStore()
  if (former !== 'nobody') user.owner = former
  const accepted: string[] = []
  const { handleFiles } = useLoginGate(({ name }) => accepted.push(name))
  await handleFiles([{ name: 'a.docx' } as PickedFile])
  user.owner = next
  // Nothing is awaited afterwards, so the held file must be accepted or dropped within this call.
  useAuthDialog().triggerLoginSuccess()
  expect(accepted).toEqual(expected)
})
