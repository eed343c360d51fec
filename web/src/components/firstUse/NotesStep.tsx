/*
 * Leads from the question whether to import lyrics from Apple Notes to an answer, with one state
 * for each thing the page can say. Pressing import saves the switch first and then moves to
 * "asking", where an effect requests access and turns the status into the next state. While access
 * is refused, a poll asks again every three seconds, so a permission given in System Settings
 * shows without a press. Declining saves the switch as off.
 */
import { Check } from 'lucide-react'
import { type ReactNode, useEffect, useState } from 'react'
import type { NotesAccessStatus } from '#shared/notesAccess.ts'
import { askNotesAccess } from '../../data/api/setup.ts'
import { AUTOMATION_PANE } from '../../data/systemSettingsLinks.ts'
import { usePoll } from '../../lib/usePoll.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import { Button } from '../controls/Button.tsx'
import { Spinner } from '../controls/Spinner.tsx'
import { EditablePage } from './EditablePage.tsx'
import { CALM_LOOK } from './renderSetupPage.tsx'
import type { SetupStepData } from './setupStepData.ts'
import { useSavedSwitch } from './useSavedSwitch.ts'

/** The user may be in System Settings just now. */
const NOTES_RECHECK_MS = 3000

type NotesStepState = 'choose' | 'asking' | 'granted' | 'refused' | 'declined' | 'unavailable'

/**
 * Whatever is neither granted nor not_authorized ends as unavailable, so a status added later
 * lands there too.
 */
export function notesStateFor(status: NotesAccessStatus): NotesStepState {
  if (status === 'granted') return 'granted'
  return status === 'not_authorized' ? 'refused' : 'unavailable'
}

/** Whether lyrics are looked for in Apple Notes. Setup goes on either way. */
export function NotesStep({ data }: { data: SetupStepData }) {
  const text = useSetupText()
  // Someone who comes back with the switch on skips the question and is asked for access at once.
  // Only the first rendering counts for this: settings that arrive later don't change the state.
  const wasOn = data.settings?.stored.appleNotesSyncEnabled === true
  const { save } = useSavedSwitch(data, wasOn, (isOn) => ({ appleNotesSyncEnabled: isOn }))
  const [state, setState] = useState<NotesStepState>(wasOn ? 'asking' : 'choose')

  // The request hangs on the state and not on the button, so that coming back with the switch on
  // and pressing import take the same path.
  useEffect(() => {
    if (state === 'asking')
      void askNotesAccess('wizard').then(({ status }) => setState(notesStateFor(status)))
  }, [state])
  usePoll(
    async () => {
      // Only a grant is acted on. With other answers the refused page stays as it is, and the poll
      // goes on.
      const { status } = await askNotesAccess('wizard-recheck')
      // Unless the user has decided against it meanwhile.
      if (status === 'granted') setState((now) => (now === 'refused' ? 'granted' : now))
    },
    NOTES_RECHECK_MS,
    state === 'refused',
  )

  const importLyrics = async () => {
    // Access is asked for only once save has reported success; otherwise the page stays where it
    // was.
    if (await save(true)) setState('asking')
  }
  const decline = async () => {
    if (await save(false)) setState('declined')
  }
  // One button for two places: beside import, and under the refusal, where it is the way out for
  // those who don't want to grant access.
  const notNow = <Button onClick={() => void decline()}>{text('notes', 'notNow')}</Button>

  // The Record type demands an entry for each state, so a new one can't be left without its words.
  const answers: Record<NotesStepState, () => ReactNode> = {
    // The page itself asks.
    choose: () => null,
    asking: () => (
      <p role="status" className="flex items-center gap-2 text-soft">
        <Spinner />
        {text('notes', 'asking')}
      </p>
    ),
    granted: () => (
      <p role="status" className="flex gap-2 text-accent">
        <Check aria-hidden className="mt-0.5 size-4 shrink-0" />
        {text('notes', 'granted')}
      </p>
    ),
    refused: () => (
      <>
        <p>{text('notes', 'refused')}</p>
        <div className="mt-5 flex gap-2">
          <Button look="main" onClick={() => window.location.assign(AUTOMATION_PANE)}>
            {text('notes', 'openAutomation')}
          </Button>
          {notNow}
        </div>
      </>
    ),
    declined: () => <p className="text-soft">{text('notes', 'declined')}</p>,
    unavailable: () => <p className="text-soft">{text('notes', 'unavailable')}</p>,
  }

  return (
    <EditablePage
      section="notes"
      look={CALM_LOOK}
      controls={{
        notes: () => (
          <div className="mt-5 flex gap-2">
            <Button look="main" onClick={() => void importLyrics()}>
              {text('notes', 'import')}
            </Button>
            {notNow}
          </div>
        ),
      }}
    >
      {answers[state]()}
    </EditablePage>
  )
}
