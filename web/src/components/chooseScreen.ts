import { UNREACHABLE } from '../data/api/requests.ts'
import type { OnboardingState } from '../state/firstUse.ts'
import type { LibraryState } from '../state/libraryState.ts'

/** What an error says when macOS keeps the app from Voice Memos, as far as is known. */
export const FULL_DISK_ACCESS_PATTERN =
  /not found|permission|EACCES|EPERM|denied|Group Containers|synced store|Full Disk Access|unable to open database/i

/**
 * What fills the window once this build may open the library. One that is on screen stays there while it's loaded anew or
 * the server is away.
 */
export function chooseScreen(
  onboarding: OnboardingState,
  {
    loadStatus,
    loadError,
    recordings,
    viewMode,
  }: Pick<LibraryState, 'loadStatus' | 'loadError' | 'recordings' | 'viewMode'>,
) {
  if (onboarding === 'needed') return 'setup'
  if (onboarding === 'checking') return 'loading'
  const chosen = viewMode === 'settings' ? 'settings' : 'notebook'
  const isShown = recordings.length > 0
  if (loadStatus === 'ready' || (isShown && loadStatus !== 'error')) return chosen
  if (loadStatus !== 'error') return 'loading'
  if (isShown && loadError === UNREACHABLE) return chosen
  return FULL_DISK_ACCESS_PATTERN.test(loadError ?? '') ? 'full-disk-access' : 'load-error'
}
