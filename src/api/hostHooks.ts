import type { MicrophoneStatus } from '../shared/microphoneStatus.ts'
import type { UpdateStatus } from '../shared/updateStatus.ts'

/** What the desktop shell lends the server. Each may be absent: the server then does without, or says so. */
export interface ApiHostHooks {
  /** Shows the system's share sheet. */
  shareHandler?: (filePath: string | null, text?: string) => Promise<void>
  copyToClipboard?: (text: string) => void
  revealFile?: (filePath: string) => void
  /** Null when the user cancels. */
  pickFolder?: (options: { title: string; defaultPath?: string }) => Promise<string | null>
  getAppInfo?: () => { version: string; platform: string }
  getUpdateStatus?: () => UpdateStatus
  checkForUpdate?: () => Promise<UpdateStatus>
  installUpdate?: () => Promise<void> | void
  /** Stops the watcher. `whenIdle` settles when its last work has ended. */
  pauseBackgroundWork?: () => { whenIdle: Promise<unknown>; resume: () => void } | undefined
  onFirstUseComplete?: () => void
  microphoneStatus?: () => MicrophoneStatus
  /** Resolves whether access was granted. */
  requestMicrophone?: () => Promise<boolean>
  wakeWatcher?: (reason: string) => void
  quitApp?: () => void
}
