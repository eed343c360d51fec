/** Whether this build may use the library it found at its start. */
export type StartupVerdict =
  | { kind: 'ok' }
  | {
      kind: 'newer-profile'
      profileAppVersion: string | null
      profileSchemaVersion: number
      currentSchemaVersion: number
    }
  | { kind: 'migration-failed'; backupPath: string | null }

/** What the window asks first, to decide what it shows. */
export type StartupResponse = StartupVerdict & {
  appVersion: string
  firstUseComplete: boolean
  /** The first-use show waits for an OK after each title. */
  showTest: boolean
  commit: string | null
}
