import { useEffect, useState } from 'react'

const STAY_MS = 150

/** Not yet, for a moment: who only passes by on the way through the list needs nothing that the server has to work out. */
export function useStay() {
  const [stays, setStays] = useState(false)
  useEffect(() => {
    const staying = setTimeout(() => setStays(true), STAY_MS)
    return () => clearTimeout(staying)
  }, [])
  return stays
}
