import { cutText } from '../shared/cutText.ts'
import { isRecord } from '../shared/isRecord.ts'
import { isTextList } from '../shared/isTextList.ts'
import { scrubText } from './scrubText.ts'

export interface ScrubContext {
  /** The user's home folder, whose name is mostly theirs. */
  home: string
  installId: string | null
}

const EVENT_FACTS = ['event_id', 'timestamp', 'level', 'platform', 'release', 'dist', 'environment', 'type']
const TAGS = ['event', 'error.class', 'event.process', 'event.environment', 'exit.reason']
const CONTEXTS = {
  os: ['name', 'version', 'build', 'kernel_version'],
  app: ['app_name', 'app_version'],
  runtime: ['name', 'version'],
  device: ['arch', 'family', 'model'],
}
/** Log fields whose texts are the app's own words. */
const NAMED_FACTS = ['reason', 'outcome', 'code', 'kind', 'step', 'phase', 'status', 'signal']
const NEVER_KEPT = ['sourceId', 'sourceIds', 'title', 'path', 'file', 'text', 'transcript', 'note']
const LONGEST_FACT = 80

/** The app's own code, as it lies in an installed app. */
const OWN_CODE = /\/Contents\/Resources\/app\/+(.*)$/
const NAMES_NO_FOLDER = /^(app:\/\/\/|node:)/

type Fields = Record<string, unknown>

/** Undefined when nothing is left, so that nothing empty stands in the event. */
function withoutGaps(fields: Fields): Fields | undefined {
  const kept = Object.entries(fields).filter(([, value]) => value !== undefined)
  return kept.length > 0 ? Object.fromEntries(kept) : undefined
}

/** The named fields, each turned into what may be kept of it. */
const keep = (fields: unknown, names: readonly string[], turn: (value: unknown) => unknown) =>
  isRecord(fields)
    ? withoutGaps(Object.fromEntries(names.map((name) => [name, turn(fields[name])])))
    : undefined

const plain = (value: unknown) => (['string', 'number', 'boolean'].includes(typeof value) ? value : undefined)

const recordsIn = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : undefined)

/** What a report may keep of a log line. */
export function keptFields(fields: Fields, home: string): Fields {
  const kept = Object.entries(fields).flatMap(([name, value]): [string, unknown][] => {
    if (NEVER_KEPT.includes(name)) return []
    if (typeof value === 'number' || typeof value === 'boolean') return [[name, value]]
    if (typeof value !== 'string') return []
    if (name === 'detail') return [[name, scrubText(value, home)]]
    return NAMED_FACTS.includes(name) ? [[name, cutText(scrubText(value, home), LONGEST_FACT)]] : []
  })
  return Object.fromEntries(kept)
}

/** A new event that holds nothing but what is known to tell nothing of the user's work. */
export function scrubEvent(event: object, { home, installId }: ScrubContext) {
  const { message, exception, tags, extra, contexts, fingerprint } = event as Fields
  const text = (value: unknown) => (typeof value === 'string' ? scrubText(value, home) : undefined)
  const tag = (value: unknown) =>
    typeof value === 'string' ? cutText(scrubText(value, home), LONGEST_FACT) : plain(value)

  /** Any folder may be named like a title, save those of the app's own code. */
  function scrubFile(file: unknown) {
    const own = typeof file === 'string' && file.match(OWN_CODE)?.[1]
    if (own) return `app:///${own}`
    return typeof file === 'string' && NAMES_NO_FOLDER.test(file) ? file : text(file)
  }
  const scrubFrame = (frame: Fields) => ({
    ...keep(frame, ['lineno', 'colno', 'in_app'], plain),
    filename: scrubFile(frame.filename),
    function: text(frame.function),
  })
  const scrubException = ({ type, value, mechanism, stacktrace }: Fields) => {
    const frames = isRecord(stacktrace) ? recordsIn(stacktrace.frames) : undefined
    return {
      type: text(type),
      value: text(value),
      mechanism: keep(mechanism, ['type', 'handled'], plain),
      stacktrace: frames && { frames: frames.map(scrubFrame) },
    }
  }
  const exceptions = isRecord(exception) ? recordsIn(exception.values) : undefined

  return {
    ...keep(event, EVENT_FACTS, plain),
    message: text(message),
    exception: exceptions && { values: exceptions.map(scrubException) },
    tags: keep(tags, TAGS, tag),
    extra: isRecord(extra) ? withoutGaps(keptFields(extra, home)) : undefined,
    contexts: isRecord(contexts)
      ? withoutGaps(
          Object.fromEntries(
            Object.entries(CONTEXTS).map(([name, facts]) => [name, keep(contexts[name], facts, plain)]),
          ),
        )
      : undefined,
    fingerprint: isTextList(fingerprint) ? fingerprint : undefined,
    user: installId === null ? undefined : { id: installId },
  }
}
