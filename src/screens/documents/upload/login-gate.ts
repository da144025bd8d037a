import { useAuthDialog } from '../../foundation/auth-dialog'
import { holdOwner } from '../../foundation/belongings'
import { isSignedIn } from '../../foundation/signed-in'
import type { PickedFile } from './picked-file'

/** Asks signed-out users to log in first; what they picked meanwhile is accepted afterwards, in order. */
export function useLoginGate(accept: (file: PickedFile) => void) {
  const authDialog = useAuthDialog()
  let held: PickedFile[] = []

  function openAuthDialog() {
    // Left from a dialog that was closed without a login.
    if (!authDialog.visible) held = []
    const isSameOwner = holdOwner()
    authDialog.open({
      onLoginSuccess() {
        const files = held
        held = []
        // Whose login had run out may be followed by another user.
        if (isSameOwner()) for (const file of files) accept(file)
      },
    })
  }

  /** Whether somebody is signed in; opens the dialog if not. */
  async function requireLogin() {
    const signedIn = await isSignedIn()
    if (!signedIn) openAuthDialog()
    return signedIn
  }

  async function handleFiles(files: PickedFile[]) {
    if (files.length === 0) return
    if (await requireLogin()) for (const file of files) accept(file)
    else held.push(...files)
  }

  return { requireLogin, handleFiles }
}
