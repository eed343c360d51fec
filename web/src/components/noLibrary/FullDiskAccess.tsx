/*
 * Asks for the macOS permission that reading Voice Memos needs, with a button that calls
 * openFullDiskAccess and the steps to take by hand.
 */
import { openFullDiskAccess } from '../../data/openFullDiskAccess.ts'
import { useAppName } from '../../state/edition.tsx'
import { Button } from '../controls/Button.tsx'
import { Notice } from './Notice.tsx'

/** The library comes by itself once it can be read: the store goes on asking. */
export function FullDiskAccess() {
  const appName = useAppName()
  // Nothing here waits for the button's result or checks the permission, so the notice stays until
  // its parent renders something else.
  return (
    <Notice
      heading={`${appName} needs Full Disk Access to read your Voice Memos`}
      actions={
        <Button look="main" onClick={() => void openFullDiskAccess()}>
          Open System Settings
        </Button>
      }
    >
      Open System Settings and switch {appName} on under Privacy & Security → Full Disk Access. If it is not
      in the list, press + and choose {appName} from Applications. Then come back; this page notices on its
      own. Nothing is read until you switch it on.
    </Notice>
  )
}
