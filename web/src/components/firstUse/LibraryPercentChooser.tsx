/*
 * Offers shares of the library, and "not now", as one radio group. The parent owns the choice;
 * kept here are only the slices, fetched again every five seconds, from which each choice gets the
 * lines under its name. The group goes away once the whole library has nothing left to do, except
 * where the controls are inert. The phone note below it depends on the beta scope alone.
 */
import { useContext, useState } from 'react'
import type { LibrarySlice } from '#shared/analyzeRun.ts'
import { LIBRARY_PERCENTS, type LibraryPercent } from '#shared/libraryPercents.ts'
import { fetchLibrarySlices } from '../../data/api/analyze.ts'
import { BETA_SCOPE } from '../../data/betaScope.ts'
import { usePoll } from '../../lib/usePoll.ts'
import { useSetupText, useSetupWords } from '../../state/setupWordsInForce.ts'
import { ControlsInert, EditablePage } from './EditablePage.tsx'
import { MarkedText } from './MarkedText.tsx'
import { CALM_LOOK, type PageLook } from './renderSetupPage.tsx'
import { sliceLines } from './sliceLines.ts'

/**
 * The radio group takes its name from this heading, so the look and aria-labelledby must use the
 * same id.
 */
const HEADING_ID = 'ready-library'

/** The first takes, which are worked on meanwhile, teach how long the others will need. */
const LOOK_AGAIN_MS = 5000

const LOOK: PageLook = {
  ...CALM_LOOK,
  heading: 'font-medium',
  headingId: HEADING_ID,
  underHeading: 'text-small text-soft',
  afterControl: 'text-small text-soft',
}

interface LibraryPercentChooserProps {
  /** Null for nothing yet. */
  libraryPercent: LibraryPercent | null
  onLibraryPercent: (libraryPercent: LibraryPercent | null) => void
}

/** How much of the library is worked on once setup is over. Where nothing is left, nobody is asked. */
export function LibraryPercentChooser({ libraryPercent, onLibraryPercent }: LibraryPercentChooserProps) {
  const words = useSetupWords()
  const text = useSetupText()
  // Empty until the first answer: the choices then stand without lines, and the library doesn't
  // count as done.
  const [slices, setSlices] = useState<readonly LibrarySlice[]>([])
  usePoll(async () => {
    // When nothing comes back, the slices of the last look stay, so the lines don't vanish.
    const told = await fetchLibrarySlices()
    if (told) setSlices(told)
  }, LOOK_AGAIN_MS)
  // Where controls are inert the page is there to be looked at, so the group stays even when all
  // is done.
  const isLookedAt = useContext(ControlsInert)
  // Only the slice for 100 percent can tell. If 10 percent has a count of 0 but 100 percent has
  // 40, there is still something to ask.
  const isAllDone = slices.some(({ percent, count }) => percent === 100 && count === 0)

  // The radio lies unseen over the whole label: a press anywhere hits it, keyboard use stays
  // native, and the label is styled by the radio's state.
  function segment(choice: LibraryPercent | null) {
    const slice = slices.find(({ percent }) => percent === choice)
    return (
      <label
        key={choice}
        className="relative grid min-h-16 content-center rounded-control text-center text-soft hover:text-text has-checked:bg-accent-ground has-checked:text-accent has-focus-visible:outline-2 has-focus-visible:outline-accent"
      >
        <input
          type="radio"
          name="library-percent"
          className="absolute inset-0 opacity-0"
          checked={choice === libraryPercent}
          onChange={() => onLibraryPercent(choice)}
        />
        <span className="font-medium">
          {choice === null ? text('ready', 'notNow') : text('ready', 'percent', { percent: choice })}
        </span>
        {slice &&
          sliceLines(slice, words).map((line) => (
            <span key={line} className="text-small">
              {line}
            </span>
          ))}
      </label>
    )
  }

  return (
    <>
      {(!isAllDone || isLookedAt) && (
        <div className="mt-6 border-t border-line pt-6">
          <EditablePage
            section="ready"
            look={LOOK}
            controls={{
              // Null is put last as "not now". The grid has six columns whatever the list holds,
              // so more than five shares would wrap onto a second row.
              library: () => (
                <div
                  role="radiogroup"
                  aria-labelledby={HEADING_ID}
                  className="mt-3 grid grid-cols-6 rounded-panel border border-line p-0.5"
                >
                  {[...LIBRARY_PERCENTS, null].map(segment)}
                </div>
              ),
            }}
          />
        </div>
      )}
      {BETA_SCOPE.phoneSync && (
        <p className="mt-6 border-t border-line pt-4 text-soft">
          <MarkedText text={text('ready', 'iphone')} bold="text-text" />
        </p>
      )}
    </>
  )
}
