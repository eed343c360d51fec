import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { Button } from '../controls/Button.tsx'
import { flushSetupDraft } from './setupDrafts.ts'
import { type SetupEditHandle, SetupEditSession, type SetupEditView } from './setupEditSession.ts'

interface PageWordsEditorProps {
  edit: SetupEditHandle
  onClose: (cancelled: boolean) => void
}

/** A whole page of setup as it's written, to be edited in its place. */
export function PageWordsEditor({ edit, onClose }: PageWordsEditorProps) {
  const { section, key } = edit
  const latestEdit = useStableCallback(() => edit)
  const onFinish = useStableCallback(onClose)
  const [changed, setChanged] = useState<SetupEditView | null>(null)
  const [session] = useState(() => new SetupEditSession(latestEdit, { onView: setChanged, onFinish }))
  const { text, restored, setAside, saving, refused } = changed ?? session.view

  const frame = useRef<HTMLDivElement>(null)
  const box = useRef<HTMLTextAreaElement>(null)
  useLayoutEffect(() => {
    box.current?.focus({ preventScroll: true })
    frame.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text is read from its beginning too
  useLayoutEffect(() => box.current?.setSelectionRange(0, 0), [restored])
  useEffect(() => {
    // A click on plain text took it, and Esc would close what the editor stands in.
    const isNowhere = document.activeElement?.contains(frame.current)
    if (refused !== null && isNowhere) box.current?.focus({ preventScroll: true })
  }, [refused])
  useEffect(() => {
    void session.start()
    const keep = () => void flushSetupDraft(section, key)
    const press = ({ target }: Event) => {
      if (!(target instanceof Node && frame.current?.contains(target))) void session.save()
    }
    // Before what is pressed hears it, which may take the page away.
    document.addEventListener('pointerdown', press, true)
    window.addEventListener('pagehide', keep)
    return () => {
      document.removeEventListener('pointerdown', press, true)
      window.removeEventListener('pagehide', keep)
      session.leave()
    }
  }, [session, section, key])

  const hearKey = (event: KeyboardEvent) => {
    const isSave = event.key === 'Escape' || (event.key === 'Enter' && event.metaKey)
    if (!isSave || event.nativeEvent.isComposing) return
    // What the editor stands in would close.
    event.preventDefault()
    event.stopPropagation()
    void session.save()
  }
  /** The button that is pressed may go away, and the focus with it. */
  const inTheBox = (act: () => unknown) => () => {
    box.current?.focus()
    void act()
  }

  return (
    // A press on its plain text keeps the focus inside.
    <div ref={frame} tabIndex={-1} className="grid scroll-my-4 gap-2 outline-none">
      {restored && (
        <p className="flex items-center gap-2 text-soft">
          Restored from a draft you hadn’t saved.
          <Button onClick={inTheBox(() => session.discardDraft())}>Discard draft</Button>
        </p>
      )}
      {!restored && setAside && (
        <p className="flex items-center gap-2 text-soft">
          <Button onClick={inTheBox(() => session.restoreSetAside())}>Restore what you typed</Button>
          before Cancel.
        </p>
      )}
      <textarea
        ref={box}
        aria-label="The page’s words"
        spellCheck
        className="field field-sizing-content min-h-96 w-full resize-none overflow-hidden p-3 font-mono"
        value={text}
        onChange={(event) => session.type(event.target.value)}
        onKeyDown={hearKey}
        onBlur={({ relatedTarget }) => {
          // A click away was heard as a press. What else leaves the focus nowhere is the window's end, which keeps the draft.
          if (relatedTarget)
            session.blur(frame.current?.contains(relatedTarget) === true, document.hasFocus())
        }}
      />
      {/* In sight, however long the page is: a text that wasn't saved must not look as if it were. */}
      <div className="sticky bottom-0 grid gap-2 rounded-panel border border-line bg-surface p-2 pl-3">
        {refused !== null && (
          <p role="alert" className="font-medium select-text">
            Not saved: {refused.replace(/\.$/, '')}.
          </p>
        )}
        <div className="flex items-center gap-2">
          <p className="flex-1 text-small text-soft">
            ⌘Enter, Esc or a click away saves · Cancel leaves it unsaved
          </p>
          {/* What is on its way may be saved already. */}
          <Button disabled={saving} onClick={() => void session.cancel()}>
            Cancel
          </Button>
          <Button look="main" disabled={saving} onClick={inTheBox(() => session.save())}>
            {saving ? 'Saving…' : 'Save'}
          </Button>
        </div>
      </div>
    </div>
  )
}
