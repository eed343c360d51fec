/*
 * Lays out one page of help as an article: a header with the title and, if wanted, the
 * introduction, then one block for each section in the page's own order. The header's highlighter
 * gets only its text, while the sections are handed the search words directly. It keeps no state
 * and loads nothing itself.
 */
import { clsx } from 'clsx'
import type { HelpPage } from '../../data/help.ts'
import { HelpHighlight } from './HelpHighlight.tsx'
import { HELP_TEXT, HelpSectionView } from './HelpSectionView.tsx'

interface HelpPageViewProps {
  page: HelpPage
  searchWords?: readonly string[]
  /** It isn't about what is on screen. */
  isOther?: boolean
  /**
   * Unless it is set, the introduction is left out even if the page has one. Search results in the
   * panel don't set it.
   */
  hasIntro?: boolean
  /** Its title names its one section already. */
  untitled?: boolean
}

export const HelpPageView = ({
  page,
  searchWords = [],
  isOther = false,
  hasIntro = false,
  untitled = false,
}: HelpPageViewProps) => (
  <article
    className={clsx(
      'grid border-line not-first:mt-5 not-first:border-t not-first:pt-5',
      // A text right under its title belongs to it.
      untitled && !hasIntro ? 'gap-2' : 'gap-5',
    )}
  >
    <header className="grid gap-2">
      <h3 className="flex items-baseline justify-between gap-2 text-words font-semibold">
        <span>
          <HelpHighlight text={page.title} />
        </span>
        {isOther && <span className="shrink-0 text-small font-normal text-faint">another page</span>}
      </h3>
      {hasIntro && (
        <p className={HELP_TEXT}>
          <HelpHighlight text={page.intro} />
        </p>
      )}
    </header>
    {page.sections.map((section) => (
      <HelpSectionView key={section.id} section={section} searchWords={searchWords} untitled={untitled} />
    ))}
  </article>
)
