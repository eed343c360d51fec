/*
 * Draws a row of arrows that grows from one to five and starts over, a step every half second.
 * Where wantsCalm holds, no timer is started and three arrows stand still.
 */
import { useEffect, useState } from 'react'
import { wantsCalm } from '../../lib/wantsCalm.ts'

const ARROW_STEP_MS = 500
const ARROW_MAX = 5

/**
 * Step 0 gives one arrow, step 4 gives five, and step 5 wraps round to one.
 */
const arrowsAt = (step: number) => '>'.repeat((step % ARROW_MAX) + 1)

/** Leads from the old name to where the new one will be. */
export function GrowingArrows() {
  const [isStill] = useState(wantsCalm)
  const [step, setStep] = useState(0)
  useEffect(() => {
    if (isStill) return
    const timer = setInterval(() => setStep((now) => now + 1), ARROW_STEP_MS)
    return () => clearInterval(timer)
  }, [isStill])
  return (
    <span aria-hidden className="inline-block w-[5ch] text-center font-mono text-accent">
      {isStill ? '>>>' : arrowsAt(step)}
    </span>
  )
}
