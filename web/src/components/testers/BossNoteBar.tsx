/*
 * Shows a small field at the foot of the window and sends what is typed there with a description
 * of the screen. The view, tab, setup step and recording come from shared state, while the last
 * selection and the last clicked help are caught by listeners on the document and window and kept
 * in refs, so they cause no render. `send` puts all this together at the moment a note goes. Text
 * and selection are cleared once it has gone and kept where it failed.
 */
import { ChevronDown } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { errorMessage } from '#shared/errorMessage.ts'
import { postTesterNote } from '../../data/api/testers.ts'
import { recordingNowOf } from '../../data/trackKey.ts'
import { useEdition } from '../../state/edition.tsx'
import { FIRST_USE_STEPS } from '../../state/firstUse.ts'
import { useLibrary } from '../../state/library.tsx'
import { onSettingsTabShown, SETTINGS_TABS, shownSettingsTab } from '../../state/settingsTabs.ts'
import { firstUseStepShown, onFirstUseStepShown } from '../../state/stepShown.ts'
import { useHelpOpen } from '../help/helpOpen.ts'
import {
  bossNoteContext,
  bossNoteViewName,
  readBossNoteCollapsed,
  writeBossNoteCollapsed,
} from './bossNote.ts'

const BOSS_NOTE_SENT_MS = 3000

/** The bar itself and help: what is clicked or selected there isn't what a note is about. */
const BESIDE_PAGE = '[data-beside-page]'

/** The text that was last selected on the page; the note's own field takes the selection away. */
function useSelectedText() {
  const selected = useRef('')
  useEffect(() => {
    const remember = () => {
      // While the focus is in the bar nothing is remembered, or a click into the field would
      // replace the text picked on the page. An empty selection elsewhere is remembered too, so
      // unselecting there forgets the text.
      if (!document.activeElement?.closest('[data-note-bar]')) selected.current = String(getSelection() ?? '')
    }
    document.addEventListener('selectionchange', remember)
    return () => document.removeEventListener('selectionchange', remember)
  }, [])
  return selected
}

/** The help about the part of this place in the window that was clicked last, while help is open. */
function useClickedHelp(place: string) {
  const isHelpOpen = useHelpOpen()
  const clicked = useRef<string | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was clicked elsewhere is forgotten
  useEffect(() => {
    // Runs again when help opens or closes or the place changes, so a click made in one settings
    // tab isn't told with a note about another.
    clicked.current = null
    if (!isHelpOpen) return
    const remember = ({ target }: Event) => {
      // Such clicks leave the last one standing: the help can be read and the note typed without
      // losing what they are about.
      if (!(target instanceof Element) || target.closest(BESIDE_PAGE)) return
      // The nearest element around the click that has help counts; where there is none, the
      // earlier click is forgotten.
      clicked.current = target.closest<HTMLElement>('[data-help]')?.dataset.help ?? null
    }
    // In the capture phase, so the click is heard before handlers on the page can stop it or take
    // its target away.
    window.addEventListener('click', remember, true)
    return () => window.removeEventListener('click', remember, true)
  }, [isHelpOpen, place])
  return clicked
}

/** What the window shows, to be told with a note. */
function useScreen() {
  const { viewMode, recordings, activeRecordingId } = useLibrary().state
  const edition = useEdition()
  const step = useSyncExternalStore(onFirstUseStepShown, firstUseStepShown)
  const tab = useSyncExternalStore(onSettingsTabShown, shownSettingsTab)
  const selection = useSelectedText()
  // The three make one key, so a change in any of them is another place.
  const help = useClickedHelp(`${viewMode} ${tab} ${step}`)

  // Is -1 where no step is shown, which gives no title and so no setup in the context. The second
  // step has place 1 and is told as index 2.
  const place = FIRST_USE_STEPS.findIndex(({ key }) => key === step)
  const title = FIRST_USE_STEPS[place]?.title
  return {
    // A function, so that the refs are read when the note is sent and not when the bar was last
    // rendered.
    context: () =>
      bossNoteContext({
        setup: title === undefined ? null : { index: place + 1, count: FIRST_USE_STEPS.length, title },
        view: bossNoteViewName(viewMode, edition),
        settingsTab:
          viewMode === 'settings' ? (SETTINGS_TABS.find(({ id }) => id === tab)?.label ?? tab) : null,
        recording: recordingNowOf(recordings, activeRecordingId) ?? null,
        help: help.current,
        selection: selection.current,
      }),
    forgetSelection: () => {
      selection.current = ''
    },
  }
}

type Status = 'idle' | 'sending' | 'sent' | { failed: string }

/** A line at the foot of the window for whoever tries the app: a note for its developers, with what the window shows. */
export function BossNoteBar() {
  const [isCollapsed, setCollapsed] = useState(readBossNoteCollapsed)
  const [text, setText] = useState('')
  const [status, setStatus] = useState<Status>('idle')
  const { context, forgetSelection } = useScreen()
  const field = useRef<HTMLTextAreaElement>(null)

  useEffect(() => {
    // 'Sent' goes after 3000 ms. Typing sooner changes the status, and the cleanup stops the
    // timer, which could otherwise wipe the status of the next note.
    if (status !== 'sent') return
    const timer = setTimeout(() => setStatus('idle'), BOSS_NOTE_SENT_MS)
    return () => clearTimeout(timer)
  }, [status])

  // False until the user opens the bar, so one that is open from the start doesn't take the focus
  // from the page.
  const wasOpened = useRef(false)
  // An effect, as the field exists only after the opened bar has been rendered.
  useEffect(() => {
    if (!isCollapsed && wasOpened.current) field.current?.focus()
  }, [isCollapsed])
  const collapse = (next: boolean) => {
    wasOpened.current = !next
    setCollapsed(next)
    writeBossNoteCollapsed(next)
  }

  async function send() {
    // The second check keeps another Enter from sending the same note twice.
    if (!text.trim() || status === 'sending') return
    setStatus('sending')
    try {
      await postTesterNote(text, context())
      // Reached only when the post succeeded, so after a failure Enter can send the same text
      // again. The field is read-only meanwhile, so nothing typed since is lost here.
      setText('')
      forgetSelection()
      setStatus('sent')
    } catch (error) {
      setStatus({ failed: errorMessage(error) })
    }
  }
  const hearKey = (event: KeyboardEvent) => {
    // Shift+Enter is left to make a new line, and an Enter that confirms a word in an input method
    // doesn't send.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void send()
  }

  // Stands below the hooks, which React needs to run in the same order in each render. The text is
  // kept in the state while the bar is collapsed.
  if (isCollapsed) {
    return (
      <button
        type="button"
        data-beside-page
        aria-label="Write a note for the developers"
        title="Write a note for the developers"
        className="h-2 w-full shrink-0 border-t border-line bg-surface hover:bg-raised"
        onClick={() => collapse(false)}
      />
    )
  }
  return (
    <div
      data-beside-page
      data-note-bar
      className="flex shrink-0 items-center gap-3 border-t border-line bg-surface px-3 py-1"
    >
      <textarea
        ref={field}
        rows={1}
        aria-label="Note for the developers"
        placeholder="Note for the developers"
        className="field field-sizing-content max-h-30 min-h-7 flex-1 resize-none px-2 py-0.75"
        readOnly={status === 'sending'}
        value={text}
        onChange={(event) => {
          setText(event.target.value)
          // Typing takes away 'Sent' or the failure at once.
          setStatus('idle')
        }}
        onKeyDown={hearKey}
      />
      <p role="status" className="text-small text-soft empty:hidden">
        {status === 'sent' && 'Sent'}
        {typeof status === 'object' && <span title={status.failed}>Couldn’t send</span>}
      </p>
      <button
        type="button"
        className="nb-btn size-icon"
        aria-label="Hide"
        title="Hide"
        onClick={() => collapse(true)}
      >
        <ChevronDown aria-hidden className="size-4" />
      </button>
    </div>
  )
}
