import { useEffect, useRef, useState } from 'react'
import { onServerContact, serverContact } from '../../data/serverContact.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { NOTHING_READ, readSetupAnswers } from './readSetupAnswers.ts'

/** What setup must know of the app and the library. What was read stays on screen until it has been read again. */
export function useSetupAnswers() {
  const [answers, setAnswers] = useState(NOTHING_READ)
  const order = useRef({ asked: 0, shown: 0 })
  const refresh = useStableCallback(async () => {
    order.current.asked += 1
    const place = order.current.asked
    const read = await readSetupAnswers()
    // What was asked later knows more, though it may be answered first.
    if (place < order.current.shown) return
    order.current.shown = place
    setAnswers(read)
  })
  useEffect(() => {
    void refresh()
    return onServerContact(() => {
      if (serverContact() === 'back') void refresh()
    })
  }, [refresh])
  return { answers, refresh }
}
