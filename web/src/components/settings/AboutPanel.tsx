/*
 * Shows the app's version and update state, and lets the user check for an update or restart into
 * one that is ready. The panel loads both facts once when it mounts, and a check by hand later
 * replaces the update state, from which the status line and the buttons are drawn. Outcomes of a
 * check or a failed restart go to the status line that the parent passes in.
 */
import { RefreshCw, RotateCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import type { UpdateStatus } from '#shared/updateStatus.ts'
import { fetchAppInfo, fetchUpdateStatus, requestUpdateCheck, restartToUpdate } from '../../data/api/app.ts'
import { CONTACT_SUPPORT_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { useAppName } from '../../state/edition.tsx'
import { Button } from '../controls/Button.tsx'
import { TurningIcon } from '../controls/TurningIcon.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import { checkedUpdateMessage, updateStatusLine } from './updateWords.ts'
import type { StatusLine } from './useStatusLine.ts'

/** Which version runs, and whether there is a newer one. */
export function AboutPanel({ setMessage, setError }: StatusLine) {
  const appName = useAppName()
  // Null until loaded. The version then falls back to the one in `update`, and to an ellipsis
  // while neither is there.
  const [app, setApp] = useState<Awaited<ReturnType<typeof fetchAppInfo>> | null>(null)
  const [update, setUpdate] = useState<UpdateStatus | null>(null)
  const [isChecking, setChecking] = useState(false)
  const [isRestarting, setRestarting] = useState(false)

  useEffect(() => {
    // The two are taken together: if either request fails, both states stay null. A later check
    // can still fill `update`, and with it the version.
    Promise.all([fetchAppInfo(), fetchUpdateStatus()]).then(
      ([info, status]) => {
        setApp(info)
        setUpdate(status)
      },
      // The rest of the panel does without them.
      () => {},
    )
  }, [])

  const check = async () => {
    setChecking(true)
    setMessage(null)
    setError(null)
    try {
      const status = await requestUpdateCheck()
      setUpdate(status)
      setMessage(checkedUpdateMessage(status))
      // A check can be answered and still have failed, so the error is read from the status as
      // well as from a rejected request.
      if (status.state === 'error') setError(status.error || 'Update check failed')
    } catch (error) {
      setError(errorMessage(error))
    }
    // Reached after success and failure alike, because the catch swallows the error.
    setChecking(false)
  }

  const restart = async () => {
    setRestarting(true)
    setError(null)
    try {
      await restartToUpdate()
    } catch (error) {
      setError(errorMessage(error))
      // Reset on failure only. After an accepted request the button stays busy, so that it isn't
      // pressed again while the app is about to restart.
      setRestarting(false)
    }
  }

  return (
    <SettingsSection title="About" helpId="settings-about">
      <div>
        <p className="select-text">
          {appName} <strong className="font-semibold">{app?.version ?? update?.currentVersion ?? '…'}</strong>
          {app?.platform && ` · ${app.platform}`}
        </p>
        {update && (
          <p role="status" className="text-soft">
            {updateStatusLine(update)}
          </p>
        )}
      </div>
      <p className="text-soft">
        Found a bug or have feedback? Tell us what you were doing and what you expected; the version number
        goes with it.
      </p>
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => sayOnWindow(CONTACT_SUPPORT_EVENT)}>Contact support</Button>
        <Button
          busy={isChecking || update?.state === 'downloading'}
          disabled={update?.state === 'unavailable'}
          onClick={() => void check()}
        >
          <TurningIcon Icon={RefreshCw} isTurning={isChecking} />
          {isChecking ? 'Checking…' : 'Check for updates'}
        </Button>
        {update?.state === 'ready' && (
          <Button
            look="main"
            data-help="settings-about/restart-to-update"
            busy={isRestarting}
            onClick={() => void restart()}
          >
            <RotateCw aria-hidden className="size-4" />
            {isRestarting ? 'Restarting…' : 'Restart to update'}
          </Button>
        )}
      </div>
    </SettingsSection>
  )
}
