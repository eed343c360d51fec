/** The form in which the crash-report client takes its options. Only the desktop shell loads the client itself. */
export interface CrashReportOptions {
  dsn: string
  release: string
  environment?: string
  dataCollection: typeof NOTHING_COLLECTED
  tracesSampleRate: number
  maxBreadcrumbs: number
  beforeBreadcrumb: () => null
  /** Chooses among what the client would do by itself. */
  integrations: <Integration extends { name: string }>(usual: Integration[]) => Integration[]
  /** Answers what is sent, or null for nothing. */
  beforeSend: <Event extends object>(event: Event, offered: { attachments?: unknown[] }) => Event | null
  /** Also asked for the reports that waited for a connection. */
  transportOptions: { shouldSend: () => boolean; shouldStore: () => boolean }
}

/** The client collects each kind unless it's told not to. */
export const NOTHING_COLLECTED = {
  userInfo: false,
  cookies: false,
  httpHeaders: false,
  httpBodies: [],
  urlQueryParams: false,
  graphQL: { document: false, variables: false },
  genAI: { inputs: false, outputs: false },
  databaseQueryData: false,
  queues: false,
  stackFrameVariables: false,
  frameContextLines: 0,
}

/** A failure told by the log rather than by a crash. */
export interface CrashReport {
  message: string
  level: 'error'
  fingerprint: string[]
  tags: Record<string, string>
  extra: Record<string, unknown>
}
