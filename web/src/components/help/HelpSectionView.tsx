import type { HelpSection } from '../../data/help.ts'
import { HelpHighlight } from './HelpHighlight.tsx'

/** A blank line in a text begins a new paragraph. */
export const HELP_TEXT = 'whitespace-pre-line text-pretty text-soft'

interface HelpSectionViewProps {
  section: HelpSection
  searchWords?: readonly string[]
  /** What stands above it says already what it's about. */
  untitled?: boolean
}

export const HelpSectionView = ({
  section: { heading, body = [], items = [] },
  searchWords = [],
  untitled = false,
}: HelpSectionViewProps) => (
  <section className="grid gap-3">
    {!untitled && heading && (
      <h4 className="text-small font-semibold tracking-wide text-soft uppercase">
        <HelpHighlight text={heading} searchWords={searchWords} />
      </h4>
    )}
    {body.map((paragraph) => (
      <p key={paragraph} className={HELP_TEXT}>
        <HelpHighlight text={paragraph} searchWords={searchWords} />
      </p>
    ))}
    {items.length > 0 && (
      <dl className="grid gap-3">
        {items.map(({ id, term, text, more = [] }) => (
          <div key={id}>
            <dt className="font-medium">
              <HelpHighlight text={term} searchWords={searchWords} />
            </dt>
            {[text, ...more].map((paragraph) => (
              <dd key={paragraph} className={HELP_TEXT}>
                <HelpHighlight text={paragraph} searchWords={searchWords} />
              </dd>
            ))}
          </div>
        ))}
      </dl>
    )}
  </section>
)
