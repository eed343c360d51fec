import type { Database } from 'better-sqlite3'
import type { StartupVerdict } from '../shared/startup.ts'
import type { TakeRecorder } from '../takes/recorder.ts'
import type { CompositeSource } from '../voice-memos/compositeSource.ts'
import type { VoiceMemoRecord } from '../voice-memos/types.ts'
import type { ApiHostHooks } from './hostHooks.ts'

/** What all requests of one started server share. */
export interface ServerState {
  startup: StartupVerdict
  firstUseComplete: boolean
  /** The library as the settings have it; read it at each use, since `refreshSource` replaces it. */
  readonly source: CompositeSource
  refreshSource: () => void
  readonly takes: TakeRecorder
  readonly hooks: ApiHostHooks
  /**
   * Lends the library index to the work and closes it again. Refuses while the library was written by a newer version:
   * the window then says that nothing was changed. The work can't wait for anything: gather what it needs before.
   */
  withIndex: <T>(work: (index: Database) => T) => T
  /** The same for work that has to wait in between; the caller closes the index in a finally step. */
  openIndex: () => Database
  /** The recording of this id, else the first whose id begins with it; archived and deleted ones too. */
  findRecording: (id: string) => Promise<VoiceMemoRecord | null>
}

/** How many recordings the server asks for when it wants them all. */
export const DEFAULT_LIMIT = 5000
