import { useEffect, useState } from 'react'
import { fetchSettings } from '../../data/api/settings.ts'
import { BossNoteBar } from './BossNoteBar.tsx'

/** Only a developer build has the bar. */
export function BossNoteBarGate() {
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    fetchSettings().then(
      ({ meta }) => setShown(meta.devTools === true),
      () => {}, // It isn't worth an error.
    )
  }, [])
  return isShown && <BossNoteBar />
}
