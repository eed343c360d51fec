/*
 * Shows a single entry of help, either one item or a whole section, under a button that leads back
 * to its page.
 */
import { ArrowLeft } from 'lucide-react'
import type { HelpEntry } from '../../data/help.ts'
import { helpPlainText } from '../../data/inlineMarks.ts'
import { HelpHighlight } from './HelpHighlight.tsx'
import { HELP_TEXT, HelpSectionView } from './HelpSectionView.tsx'

/** What the user clicked, and nothing else. */
export const HelpEntryView = ({
  entry: { page, section, item },
  onBack,
}: {
  /**
   * Without an item the section's heading stands on top, so HelpSectionView is told to leave its
   * own out. With one, its text comes first and the paragraphs of more follow, keyed by their
   * wording.
   */
  entry: HelpEntry
  onBack: () => void
}) => (
  <article className="grid gap-2">
    <button
      type="button"
      className="nb-btn size-sm -mt-1 -ml-2 justify-self-start"
      aria-label={`All help for ${helpPlainText(page.title)}`}
      onClick={onBack}
    >
      <ArrowLeft aria-hidden className="size-3.5" />
      <HelpHighlight text={page.title} />
    </button>
    <h3 className="text-words font-semibold">
      <HelpHighlight text={item?.term ?? section.heading} />
    </h3>
    {item ? (
      [item.text, ...(item.more ?? [])].map((paragraph) => (
        <p key={paragraph} className={HELP_TEXT}>
          <HelpHighlight text={paragraph} />
        </p>
      ))
    ) : (
      <HelpSectionView section={section} untitled />
    )}
  </article>
)
