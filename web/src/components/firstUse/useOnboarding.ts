import { useEffect, useState } from 'react'
import type { LibraryPercent } from '#shared/libraryPercents.ts'
import type { StartupResponse, StartupVerdict } from '#shared/startup.ts'
import { fetchStartup } from '../../data/api/startup.ts'
import { checkFirstUse, onboardingFromCheck, onboardingOnStartup } from '../../state/firstUse.ts'
import { useLibrary } from '../../state/library.tsx'
import { finishSetup } from './finishSetup.ts'
import { initialOnboardingState, rememberSetupDone, setTourPending } from './onboarding.ts'

/** Where neither the window nor the server knows of setup, the profile itself tells. */
async function decide(asked: Promise<StartupResponse | null>) {
  const remembered = initialOnboardingState()
  if (remembered !== 'checking') return onboardingOnStartup(remembered, (await asked)?.firstUseComplete)
  const check = checkFirstUse().then(
    ({ needed }) => needed,
    () => false,
  )
  return onboardingFromCheck(await check, (await asked)?.firstUseComplete)
}

/** Whether this build may open the library, and whether setup is behind the user. */
export function useOnboarding() {
  const { reload } = useLibrary()
  // Until the server says otherwise, the library may be opened.
  const [startup, setStartup] = useState<StartupVerdict>({ kind: 'ok' })
  const [onboarding, setOnboarding] = useState(initialOnboardingState)

  useEffect(() => {
    const asked = fetchStartup().catch(() => null)
    void asked.then((answer) => answer && setStartup(answer))
    void decide(asked).then(setOnboarding)
  }, [])

  const complete = async (libraryPercent: LibraryPercent | null) => {
    rememberSetupDone()
    setTourPending(true)
    await finishSetup(libraryPercent)
    setOnboarding('done')
    reload()
  }
  return { startup, onboarding, complete }
}
