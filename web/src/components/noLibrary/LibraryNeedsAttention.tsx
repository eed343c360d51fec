/*
 * Explains why a library can't be opened, in one of two texts chosen by the kind of the startup
 * verdict. Both offer the same ways out: a link to the latest build, and starting over, which is
 * only announced through sayOnWindow and not carried out here.
 */
import { ADDRESSES } from '#shared/buildSettings.ts'
import type { StartupVerdict } from '#shared/startup.ts'
import { START_OVER_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { useAppName } from '../../state/edition.tsx'
import { Button, buttonClass } from '../controls/Button.tsx'
import { Notice } from './Notice.tsx'

type Trouble = Exclude<StartupVerdict, { kind: 'ok' }>

function newerText(appName: string, version: string | null) {
  // The version is left out when it is null or the word “unknown”; “2.1” would give “ (2.1)” after
  // the name.
  const named = version && version !== 'unknown' ? ` (${version})` : ''
  return `A newer version of ${appName}${named} wrote this library, and this build cannot read it safely. Nothing has been changed or lost — get the latest build and it will open as it did.`
}

/** Stands in place of everything else: this library isn't to be opened by this build. */
export function LibraryNeedsAttention({ status }: { status: Trouble }) {
  const appName = useAppName()
  // Every other kind gets the text about an update that didn't finish, so a kind added to
  // StartupVerdict would be described that way too until it has a branch of its own.
  const isNewer = status.kind === 'newer-profile'
  return (
    <Notice
      hasLogo
      heading={isNewer ? `This library was made by a newer ${appName}` : 'This library needs attention'}
      actions={
        <>
          <a
            className={buttonClass('main')}
            href={`${ADDRESSES.webSite}/builds`}
            target="_blank"
            rel="noreferrer"
          >
            Get the latest build
          </a>
          <Button onClick={() => sayOnWindow(START_OVER_EVENT)}>Start over…</Button>
        </>
      }
      note={`Starting over sets this Mac up again from scratch. Your Voice Memos are never touched — only what ${appName} worked out about them.`}
    >
      {isNewer ? (
        newerText(appName, status.profileAppVersion)
      ) : (
        <>
          {appName} could not finish updating this library, so it has left it alone rather than risk it.{' '}
          {status.backupPath && (
            <>
              A copy from before the attempt is kept at{' '}
              <code className="wrap-anywhere text-text">{status.backupPath}</code>.{' '}
            </>
          )}
          Getting the latest build is the first thing to try.
        </>
      )}
    </Notice>
  )
}
