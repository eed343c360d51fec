import type { BuildInfo } from '../app/buildInfo.ts'
import { type CrashReportOptions, NOTHING_COLLECTED } from './crashReportClient.ts'

/** Written by the packaging, among the app's resources. */
export const CRASH_REPORT_ADDRESS_FILE = 'crash-report-dsn'

interface CrashReportingInput {
  dsn: string
  release: string
  environment?: string
  /** Asked each time something could leave the Mac, so that the switch in the settings counts at once. */
  consented: () => boolean
  scrub: (event: object) => object
}

/** What the client would note or send by itself: the way to an error, the user's screen, each run of the app. */
const DROPPED_CRASH_INTEGRATIONS = [
  'Breadcrumbs',
  'ElectronBreadcrumbs',
  'ElectronNet',
  'Console',
  'NodeFetch',
  'MainProcessSession',
  'Screenshots',
  'RendererProfiling',
  'LocalVariablesAsync',
]

export const crashReportingOptions = ({
  consented,
  scrub,
  ...build
}: CrashReportingInput): CrashReportOptions => ({
  ...build,
  dataCollection: NOTHING_COLLECTED,
  tracesSampleRate: 0,
  maxBreadcrumbs: 0,
  beforeBreadcrumb: () => null,
  integrations: (usual) => usual.filter(({ name }) => !DROPPED_CRASH_INTEGRATIONS.includes(name)),
  beforeSend<Event extends object>(event: Event, offered: { attachments?: unknown[] }) {
    if (!consented()) return null
    // A crash dump holds memory, and memory can hold any word of the user's.
    offered.attachments = []
    // Less of an event is still one.
    return scrub(event) as Event
  },
  transportOptions: { shouldSend: consented, shouldStore: consented },
})

/** A build for a test is never taken for an error that users have. */
export function crashReportBuildIdentity(version: string, { release, commit, dirty }: BuildInfo) {
  if (release) return { environment: 'production', release: version }
  const build = commit === null ? 'local' : `${commit}${dirty ? '.dirty' : ''}`
  return { environment: 'test', release: `${version}+${build}` }
}
