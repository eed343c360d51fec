/*
 * Puts the counter, heading, segmented bar and the Back and Next buttons around the page of one
 * setup step. It holds no state: the index comes from the caller, and the buttons only report a
 * press. Whoever uses it decides what a press does, and can hold Next back while a step isn't
 * complete.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { setupStepTitle } from '../../data/setupWords.ts'
import { mergeClassNames } from '../../lib/classNames.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { useAppName } from '../../state/edition.tsx'
import { FIRST_USE_STEPS, firstUseStepAt } from '../../state/firstUse.ts'
import { useSetupText, useSetupWords } from '../../state/setupWordsInForce.ts'
import { AppLogo } from '../controls/AppLogo.tsx'
import { Button } from '../controls/Button.tsx'

/** A new step is read from its heading on, and no key that is still held down goes on to the next. */
const takeFocus = (heading: HTMLElement | null) => heading?.focus()

interface StepFrameProps {
  /** Of the step among all. */
  index: number
  /**
   * For a step that still lacks something; Back isn't affected.
   */
  nextDisabled?: boolean
  nextBusy?: boolean
  /**
   * Not called on the first step, where the button is disabled.
   */
  onBack: () => void
  /**
   * Called on the last step too, where the button reads as finishing; the caller has to tell the
   * two apart.
   */
  onNext: () => void
  children: ReactNode
}

/** What every step of setup has around its page: where it stands among the others, and the way to the next. */
export function StepFrame({
  index,
  nextDisabled = false,
  nextBusy = false,
  onBack,
  onNext,
  children,
}: StepFrameProps) {
  const words = useSetupWords()
  const text = useSetupText()
  const appName = useAppName()
  const step = firstUseStepAt(index)
  // People count from one, so index 0 is step 1. The bar's aria values use this number as well.
  const number = index + 1
  const isLast = number === FIRST_USE_STEPS.length
  // Used twice, as the line above the heading and as the name of the bar.
  const counter = text('common', 'counter', { step: number, steps: FIRST_USE_STEPS.length })
  // Shared by the page and the footer, so that their edges line up; the show step gets 48rem
  // instead of 45rem.
  const column = mergeClassNames('mx-auto w-full max-w-[45rem] px-6', step === 'show' && 'max-w-[48rem]')

  // The key has React build the scrolling part anew for each step. So a step starts scrolled to
  // the top, its page keeps no state from an earlier visit, and takeFocus runs for the new
  // heading. As takeFocus is defined outside the component, it isn't called again on other
  // renders, which would pull the focus out of a field. In the bar, index 2 colours the first
  // three segments. Both buttons drop a press that isSecondPress recognises, so that it doesn't go
  // one step further.
  return (
    <div className="flex h-full flex-col">
      <div key={step} className="min-h-0 flex-1 scroll-pb-20 overflow-auto">
        <div className={mergeClassNames(column, 'py-14 short:py-3', step === 'welcome' && 'py-8')}>
          {step === 'welcome' && (
            <p className="mb-8 flex items-center gap-3 text-title font-semibold">
              <AppLogo className="size-10" />
              {appName}
            </p>
          )}
          <p className="text-small text-soft">{counter}</p>
          <h1 ref={takeFocus} tabIndex={-1} className="text-title font-semibold outline-none">
            {setupStepTitle(words, step)}
          </h1>
          <div
            role="progressbar"
            aria-label={counter}
            aria-valuemin={1}
            aria-valuemax={FIRST_USE_STEPS.length}
            aria-valuenow={number}
            className="mt-3 mb-8 flex gap-1 short:mb-4"
          >
            {FIRST_USE_STEPS.map(({ key }, place) => (
              <span
                key={key}
                className={mergeClassNames('h-1 flex-1 rounded-full bg-line', place <= index && 'bg-accent')}
              />
            ))}
          </div>
          {children}
        </div>
      </div>
      <footer className="border-t border-line py-3">
        <div className={mergeClassNames(column, 'flex justify-between')}>
          <Button disabled={index === 0} onClick={(event) => !isSecondPress(event) && onBack()}>
            <ChevronLeft aria-hidden className="size-4" />
            {text('common', 'back')}
          </Button>
          <Button
            look="main"
            disabled={nextDisabled}
            busy={nextBusy}
            onClick={(event) => !isSecondPress(event) && onNext()}
          >
            {text('common', isLast ? 'finish' : 'next')}
            {!isLast && <ChevronRight aria-hidden className="size-4" />}
          </Button>
        </div>
      </footer>
    </div>
  )
}
