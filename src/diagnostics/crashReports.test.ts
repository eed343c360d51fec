/*
 * Tests what may leave the Mac in a crash report. The options are exercised together with the real
 * scrubEvent, first for consent and then for what remains of an event, and the last test covers
 * how a build is named. The word June stands for the user's own content throughout, so it must not
 * turn up in anything sent.
 */
import { expect, test } from 'vitest'
import { crashReportBuildIdentity, crashReportingOptions } from './crashReports.ts'
import { scrubEvent } from './scrubEvent.ts'

const context = { home: '/Users/ada', installId: 'install-1' }

test('without consent nothing is sent and nothing waits, from the moment it is taken back', () => {
  let agreed = true
  const { beforeSend, transportOptions } = crashReportingOptions({
    dsn: 'https://key@reports.example/1',
    release: '1.2.3',
    // Read anew at each call: the options are made once, and changing `agreed` must alter what
    // they answer.
    consented: () => agreed,
    scrub: (event) => scrubEvent(event, context),
  })
  const offered = { attachments: ['a crash dump'] }
  // The apostrophe in “can't” doesn't open a quotation; only the quoted word is replaced, and its
  // single quotes become double ones.
  expect(beforeSend({ message: "can't read 'June'" }, offered)).toMatchObject({ message: `can't read "…"` })
  // The attachments are emptied on the object that was handed in, not in the returned event, so
  // that object is looked at.
  expect(offered.attachments).toEqual([])
  expect([transportOptions.shouldSend(), transportOptions.shouldStore()]).toEqual([true, true])
  agreed = false
  expect(beforeSend({ message: 'again' }, {})).toBeNull()
  expect([transportOptions.shouldSend(), transportOptions.shouldStore()]).toEqual([false, false])
})

test('an event keeps what is known to be harmless, and nothing else', () => {
  const frame = { lineno: 3, colno: 7, in_app: true, vars: { title: 'June' }, context_line: 'June' }
  const frames = [
    {
      ...frame,
      function: 'saveTake',
      filename: 'file:///Applications/Any.app/Contents/Resources/app/dist/a.js',
    },
    { filename: 'app:///dist/b.js' },
    { filename: 'node:fs' },
    { filename: 'file:///Users/ada/June/c.js' },
    'June',
  ]
  const event = {
    event_id: 'e1',
    timestamp: 12.5,
    message: 'open "June"',
    exception: {
      values: [
        {
          type: 'Error',
          value: "no '/Users/ada/June'",
          mechanism: { type: 'x', data: 'June' },
          stacktrace: { frames },
        },
      ],
    },
    tags: { 'exit.reason': 'killed', title: 'June' },
    extra: { sourceId: 'memo:1', title: 5, durationMs: 1200, code: 'E1', name: 'June', detail: 'in "June"' },
    contexts: {
      os: { name: 'macOS', kernel_version: '25' },
      device: { name: "Ada's Mac" },
      electron: { crashed_url: 'June' },
    },
    fingerprint: ['a', 'b'],
    user: { email: 'ada@mail.example' },
    breadcrumbs: [{ message: 'June' }],
    request: { url: 'http://127.0.0.1/June' },
    modules: { June: '1' },
    server_name: "Ada's Mac",
  }
  // Passing through JSON leaves out undefined keys and compares the event as plain data.
  const sent = JSON.parse(JSON.stringify(scrubEvent(event, context)))
  expect(sent).toEqual({
    event_id: 'e1',
    timestamp: 12.5,
    message: 'open "…"',
    exception: {
      values: [
        {
          type: 'Error',
          value: 'no "…"',
          mechanism: { type: 'x' },
          stacktrace: {
            frames: [
              { filename: 'app:///dist/a.js', function: 'saveTake', lineno: 3, colno: 7, in_app: true },
              { filename: 'app:///dist/b.js' },
              { filename: 'node:fs' },
              { filename: 'file://<path>' },
            ],
          },
        },
      ],
    },
    tags: { 'exit.reason': 'killed' },
    extra: { durationMs: 1200, code: 'E1', detail: 'in "…"' },
    contexts: { os: { name: 'macOS', kernel_version: '25' } },
    fingerprint: ['a', 'b'],
    user: { id: 'install-1' },
  })
})

// Only a release goes by its bare version. Otherwise the commit is added, as in `1.2.3` +
// `+abc1234` + `.dirty`, or `local` if there is none.
test.each([
  [
    { release: true, commit: 'abc1234', dirty: false },
    { environment: 'production', release: '1.2.3' },
  ],
  [
    { release: false, commit: 'abc1234', dirty: true },
    { environment: 'test', release: '1.2.3+abc1234.dirty' },
  ],
  [
    { release: false, commit: null, dirty: false },
    { environment: 'test', release: '1.2.3+local' },
  ],
])('a build of %j', (build, identity) => {
  // The identity doesn't depend on `source` and `app`; they only complete the build info.
  expect(crashReportBuildIdentity('1.2.3', { ...build, source: null, app: null })).toEqual(identity)
})
