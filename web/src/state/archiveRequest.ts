import type { LibraryAction } from './libraryState.ts'

/** The one place that decides whether the user is asked before recordings are archived. */
export const archiveActionFor = (action: LibraryAction, askBeforeArchiving: boolean): LibraryAction =>
  action.type === 'REQUEST_TRASH' && !askBeforeArchiving ? { type: 'ARCHIVE', ids: action.ids } : action
