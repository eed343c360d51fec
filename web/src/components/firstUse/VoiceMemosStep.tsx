/*
 * Leads the user to grant Full Disk Access and reports what the library holds. The answers live in
 * the wizard and come in as `data`; the one state kept here is whether a check asked for by hand
 * is running. The poll and the recheck button both go through `refresh`, whose result arrives as
 * new props. From these follow the page's fence and its children: the notice of a missing store,
 * the summary, or a falsy value while there is nothing to tell.
 */
import { useState } from 'react'
import { openFullDiskAccess } from '../../data/openFullDiskAccess.ts'
import { CONTACT_SUPPORT_EVENT, sayOnWindow } from '../../data/windowEvents.ts'
import { usePoll } from '../../lib/usePoll.ts'
import { useSetupText, useSetupWords } from '../../state/setupWordsInForce.ts'
import { Button } from '../controls/Button.tsx'
import { Spinner } from '../controls/Spinner.tsx'
import { describeLibrary } from './describeLibrary.ts'
import { EditablePage } from './EditablePage.tsx'
import { MarkedText } from './MarkedText.tsx'
import { CALM_LOOK, type PageLook } from './renderSetupPage.tsx'
import { isLibraryReadable, type SetupStepData } from './setupStepData.ts'

/** The user may be in System Settings just now. */
const LOOK_AGAIN_MS = 3000

const LOOK: PageLook = {
  ...CALM_LOOK,
  fenced: { blocked: 'text-text' },
  afterControl: 'mt-5 text-small text-soft',
}

const SUPPORT_LINKS = [
  (words: string) => (
    <button
      type="button"
      className="text-accent underline"
      onClick={() => sayOnWindow(CONTACT_SUPPORT_EVENT)}
    >
      {words}
    </button>
  ),
]

/** Gets the app to the recordings that macOS keeps private, and tells what it found there. */
export function VoiceMemosStep({ data }: { data: SetupStepData }) {
  const words = useSetupWords()
  const text = useSetupText()
  const [isChecking, setChecking] = useState(false)
  const { summary, summaryError, fdaOk, refresh } = data
  const isReadable = isLibraryReadable(data)
  // Tied to `isReadable`, so that a grant made outside the app is noticed without a click.
  usePoll(refresh, LOOK_AGAIN_MS, !isReadable)

  async function checkAgain() {
    setChecking(true)
    // An old message would otherwise stand beside the new result. No try/finally is needed for the
    // spinner, as `refresh` is bound not to fail.
    data.onError(null)
    await refresh()
    setChecking(false)
  }
  // A summary that failed counts as blocked even when `fdaOk` is false; 'ask' is left for no error
  // and no database.
  const isBlocked = summaryError !== null || fdaOk

  const noStore = (
    <>
      <h2 className="text-words font-semibold">{text('voiceMemos', 'noStoreHeading')}</h2>
      <p className="mt-2 text-pretty text-soft">{text('voiceMemos', 'noStoreText')}</p>
    </>
  )
  // An empty library is worded here rather than by describeLibrary, which returns plain text and
  // would lose the support button.
  const found = summary && isReadable && (
    <>
      <p className="text-words font-semibold">
        {summary.count === 0 ? (
          <MarkedText text={text('voiceMemos', 'empty')} links={SUPPORT_LINKS} />
        ) : (
          describeLibrary(summary, words)
        )}
      </p>
      <p className="mt-2 text-soft">
        <MarkedText text={text('voiceMemos', 'seen')} links={SUPPORT_LINKS} />
      </p>
    </>
  )

  return (
    <EditablePage
      section="voiceMemos"
      look={LOOK}
      shown={[isBlocked ? 'blocked' : 'ask']}
      controls={{
        access: () => (
          <div className="mt-5 flex gap-2">
            <Button look="main" onClick={() => void openFullDiskAccess()}>
              {text('voiceMemos', 'openSettings')}
            </Button>
            <Button busy={isChecking} onClick={() => void checkAgain()}>
              {isChecking && <Spinner />}
              {text('voiceMemos', 'recheck')}
            </Button>
          </div>
        ),
      }}
    >
      {summary?.noStore ? noStore : found}
    </EditablePage>
  )
}
