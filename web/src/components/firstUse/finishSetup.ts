import type { LibraryPercent } from '#shared/libraryPercents.ts'
import { completeFirstUse } from '../../data/api/setup.ts'
import { sleep } from '../../lib/sleep.ts'

const TELL_AGAIN_MS = 5000

/**
 * Tells the server that setup is over. Who has come this far isn't kept in setup by a request that failed, so that is made
 * again behind their back: until the server knows, it works on nothing, and its next start would lead back to setup.
 */
export async function finishSetup(libraryPercent: LibraryPercent | null) {
  const isTold = () =>
    completeFirstUse(libraryPercent).then(
      () => true,
      () => false,
    )
  const tellAgain = async () => {
    do await sleep(TELL_AGAIN_MS)
    while (!(await isTold()))
  }
  if (!(await isTold())) void tellAgain()
}
