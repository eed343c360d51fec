import { useEffect, useRef, useState } from 'react'
import { PageWordsEditor } from './PageWordsEditor.tsx'
import { useSetupEdit } from './SetupWordsProvider.tsx'
import { peekSetupDraft, restoreSetAsideDraft } from './setupDrafts.ts'

/** What a screen needs to have one of its texts edited in its place. Where that can't be, nothing of it shows. */
export function useWordsEditor(section: string, key: string) {
  const edit = useSetupEdit(section, key)
  const [isOpen, setOpen] = useState(() => peekSetupDraft(section, key).open)
  const [wasCancelled, setCancelled] = useState(false)

  const open = () => {
    setCancelled(false)
    setOpen(true)
  }
  const hadFocus = useRef(false)
  const close = (cancelled: boolean) => {
    hadFocus.current = document.activeElement !== document.body
    setCancelled(cancelled)
    setOpen(false)
  }
  const restore = () => {
    void restoreSetAsideDraft(section, key)
    open()
  }
  const isEditing = edit !== null && isOpen
  const canRestore = edit !== null && wasCancelled && peekSetupDraft(section, key).setAside !== null

  // Whoever closed it by a key goes on from where it's opened.
  const opener = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isEditing) return
    if (hadFocus.current && document.activeElement === document.body) {
      opener.current?.focus({ preventScroll: true })
    }
    hadFocus.current = false
  }, [isEditing])

  return {
    open: edit && open,
    /** For the button that opens it. */
    opener,
    editor: isEditing ? <PageWordsEditor edit={edit} onClose={close} /> : null,
    cancelled: canRestore && (
      <p className="mb-3 flex items-center gap-2 text-soft">
        Cancelled, nothing saved.
        <button type="button" className="text-accent underline" onClick={restore}>
          Restore what you typed
        </button>
      </p>
    ),
  }
}
