/*
 * Plays the tour as a dialog over the whole window. The steps are made from the setup text,
 * useTourStep says which one is on and where its part of the window lies, and from that the light,
 * the icon labels and the card's place are worked out anew on each render. The buttons only ask
 * for another step; the hook answers with new values for position and fade. While the words are
 * edited, the editor takes the card's place and nothing is lit.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isSecondPress } from '../../lib/secondPress.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import { Button } from '../controls/Button.tsx'
import { CloseButton } from '../controls/CloseButton.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'
import { renderPageLines } from '../firstUse/renderSetupPage.tsx'
import { useWordsEditor } from '../testers/useWordsEditor.tsx'
import { TOUR_FADE_IN_MS } from './tourFade.ts'
import {
  boxAround,
  calloutPlace,
  litPart,
  RING_WIDTH,
  spotlightHole,
  type TourBox,
  type TourIconLabel,
  tourIconLabels,
} from './tourPlaces.ts'
import { tourSteps } from './tourSteps.ts'
import { useTourStep } from './useTourStep.ts'

/**
 * Used for the card's style and for finding its place, so both agree. The editor's width needs no
 * such care, as it stands in the middle.
 */
const CARD_WIDTH = 352
const EDITOR_WIDTH = 'min(40rem, 100vw - 32px)'
/** Until it has been drawn. */
const FIRST_CARD_HEIGHT = 190

/**
 * Auto margins share out the space left over on all four sides, which works only because the card
 * is absolute and has a width and a height of its own.
 */
const IN_THE_MIDDLE: CSSProperties = { inset: 0, height: 'fit-content', margin: 'auto' }

/** Lights one part of the window after another, each with a card that says what it's for. */
export function AppTour({ onEnd }: { onEnd: () => void }) {
  const text = useSetupText()
  const steps = tourSteps(text('ready', 'tips'))
  // The same section and key as the text the steps are made from, so what is edited here is what
  // the tour shows.
  const { open, opener, editor, cancelled } = useWordsEditor('ready', 'tips')
  const isEditing = editor !== null
  const { at, lines, isShown, spot: stepSpot, fadeStyle, slides, ask } = useTourStep(steps)
  // Without a spot there are no labels and no hole, and the card goes to the middle.
  const spot = isEditing ? null : stepSpot
  // With no steps this is 0 >= -1, so the main button ends the tour instead of asking for a step
  // that doesn't exist.
  const isLast = at >= steps.length - 1
  // Any press then ends it. Whoever may edit its words has no other way back to them.
  const isEmpty = steps.length === 0 && !isEditing && !open

  // The height is measured before the browser paints, so a card that grew or shrank isn't seen in
  // its old place. Setting the same number again changes nothing, which keeps the effect without
  // dependencies from going round forever.
  const card = useRef<HTMLDivElement>(null)
  const [cardHeight, setCardHeight] = useState(FIRST_CARD_HEIGHT)
  // Each time, since its words decide it.
  useLayoutEffect(() => setCardHeight(card.current?.offsetHeight ?? FIRST_CARD_HEIGHT))

  const forward = useRef<HTMLButtonElement>(null)
  // Only once, so that Enter goes on from the first card. After the editor closes, useWordsEditor
  // looks after the focus by way of the opener.
  useEffect(() => forward.current?.focus(), [])
  // Back is disabled at step 0, so the focus has to move on before step 1 is left.
  const goBack = () => {
    // A button that can't be pressed any more would lose the focus, and the keys with it.
    if (at === 1) forward.current?.focus()
    ask(at - 1)
  }
  const goOn = (event: Pick<UIEvent, 'detail'>) => {
    // The end doesn't pass through ask, so it needs its own guard: a double click on the step
    // before must not close the last one while it is still fading in, or with its second press.
    if (!isLast) ask(at + 1)
    else if (isShown && !isSecondPress(event)) onEnd()
  }

  const labels = spot?.box ? tourIconLabels(spot.icons, spot.view) : []
  // The labels are lit together with their icons, so the hole reaches up to include them. With
  // labels, the card may then stand below or beside the light, but not above it.
  const lit = spot?.box ? litPart(boxAround([spot.box, ...labels]), spot.view) : null
  const cardSize = { width: CARD_WIDTH, height: cardHeight }
  const place = lit && spot ? calloutPlace(lit, cardSize, spot.view, labels.length > 0) : IN_THE_MIDDLE

  // The frame and its backdrop are transparent, which leaves the dimming to Light alone.
  return (
    <DialogFrame
      aria-label={text('ready', 'tourLabel')}
      className="m-0 size-full max-h-none max-w-none overflow-hidden rounded-none border-0 bg-transparent shadow-none backdrop:bg-transparent"
      onClose={onEnd}
    >
      {/* Takes the presses beside the card, which mean nothing. */}
      <div className="absolute inset-0" hidden={isEmpty}>
        <Light hole={lit && spotlightHole(lit)} slides={slides} ringStyle={fadeStyle} />
        <div style={fadeStyle}>
          <IconLabels labels={labels} />
        </div>
        <div
          ref={card}
          className="absolute max-h-full scroll-pb-20 overflow-y-auto rounded-panel border border-line bg-surface p-4 shadow-panel"
          style={{ width: isEditing ? EDITOR_WIDTH : CARD_WIDTH, ...place, ...fadeStyle }}
        >
          {editor ?? (
            <div className="grid gap-3">
              <header className="flex items-center justify-between text-small text-faint">
                {text('common', 'counter', { step: Math.min(at + 1, steps.length), steps: steps.length })}
                <CloseButton label={text('ready', 'tourEnd')} className="-my-1 -mr-1" onClick={onEnd} />
              </header>
              {cancelled}
              <p aria-live="polite" className="text-pretty text-soft">
                {renderPageLines(lines, 'font-semibold text-text')}
              </p>
              <footer className="flex justify-end gap-2">
                {open && (
                  <button ref={opener} type="button" className="nb-btn size-sm mr-auto -ml-2" onClick={open}>
                    Edit the tour’s words
                  </button>
                )}
                <Button disabled={at === 0} onClick={goBack}>
                  {text('common', 'back')}
                </Button>
                <Button ref={forward} look="main" onClick={goOn}>
                  {isLast ? text('ready', 'tipsDone') : text('common', 'next')}
                </Button>
              </footer>
            </div>
          )}
        </div>
      </div>
    </DialogFrame>
  )
}

interface LightProps {
  /**
   * Already padded by spotlightHole; null dims the whole window.
   */
  hole: TourBox | null
  slides: boolean
  /**
   * Goes to the ring only, so the ring fades while the dimming around it stays.
   */
  ringStyle: CSSProperties
}

/** Dims the window but for a hole, over which nothing is drawn. */
function Light({ hole, slides, ringStyle }: LightProps) {
  // Two elements, so that the light doesn't grow out of the window's corner.
  if (!hole) return <div key="dark" className="absolute inset-0 bg-veil" />
  const slide = `${TOUR_FADE_IN_MS}ms ease-out`
  // The dark is this element's shadow, spread far enough to cover the window from wherever the
  // hole lies. The ring sits just outside: for a part whose top is at 100, the hole begins at 94
  // and the ring at 92.
  return (
    <div
      key="lit"
      className="absolute rounded-panel shadow-[0_0_0_200vmax_var(--veil)]"
      style={{
        ...hole,
        transition: slides ? `top ${slide}, left ${slide}, width ${slide}, height ${slide}` : 'none',
      }}
    >
      <div
        className="absolute rounded-panel border-accent"
        style={{ inset: -RING_WIDTH, borderWidth: RING_WIDTH, ...ringStyle }}
      />
    </div>
  )
}

/**
 * The svg fills the dialog, so the lines can use window pixels as they are. Taking from and to out
 * of the rest leaves just the box for the style. The label is the key, so it must be unique within
 * a step.
 */
const IconLabels = ({ labels }: { labels: readonly TourIconLabel[] }) => (
  <>
    <svg aria-hidden className="absolute size-full stroke-soft">
      {labels.map(({ label, from, to }) => (
        <line key={label} x1={from.x} y1={from.y} x2={to.x} y2={to.y} />
      ))}
    </svg>
    {labels.map(({ label, from, to, ...box }) => (
      <span
        key={label}
        className="absolute grid place-content-center rounded-control border border-line bg-surface text-small font-medium whitespace-nowrap"
        style={box}
      >
        {label}
      </span>
    ))}
  </>
)
