import { Button } from '../controls/Button.tsx'
import { forgetHelpDraft, restoreHelpDraft, useHasHelpDraft } from './helpDrafts.ts'

interface HelpDraftOfferProps {
  place: string
  /** Its buttons go away when they're pressed, and would take the focus with them. */
  takeFocus: () => void
  onRestore: () => void
}

/** Tells of words that a tester typed into the page and that were never saved. */
export function HelpDraftOffer({ place, takeFocus, onRestore }: HelpDraftOfferProps) {
  if (!useHasHelpDraft(place)) return null
  const restore = () => {
    takeFocus()
    restoreHelpDraft(place)
    onRestore()
  }
  const discard = () => {
    takeFocus()
    forgetHelpDraft(place)
  }
  return (
    <div className="grid gap-2 border-b border-line p-3">
      <p className="text-small">What you typed into this page isn’t saved.</p>
      <div className="flex gap-2">
        <Button onClick={restore}>Restore what you typed</Button>
        <Button onClick={discard}>Discard</Button>
      </div>
    </div>
  )
}
