import type { WithIndex } from '../database/withIndex.ts'
import type { Library } from '../library/library.ts'
import type { StartupVerdict } from '../shared/startup.ts'
import type { TakeRecorder } from '../takes/recorder.ts'
import type { ApiHostHooks } from './hostHooks.ts'

/** What all requests of one started server share. */
export interface ServerState {
  startup: StartupVerdict
  firstUseComplete: boolean
  readonly library: Library
  readonly takes: TakeRecorder
  readonly hooks: ApiHostHooks
  /** Refuses while the library was written by a newer version: the window then says that nothing was changed. */
  readonly withIndex: WithIndex
}
