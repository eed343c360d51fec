/*
 * Drives the telemetry routes through a started control plane, with registered devices that sign
 * what they send. Each test starts a plane of its own, posts reports, then looks either at the
 * stored object or at the summaries that the admin key opens. The sample builders fill in whole
 * reports, so a test names only the fields that matter to it.
 */
import { expect, test } from 'vitest'
import { makeDevice, registerDevice, startTestControlPlane } from '../../../test/controlPlane.ts'
import { ENV, EVENTS, funnelReport, INSTALL_ID, SNAPSHOT, usageReport } from '../../test/sampleReports.ts'
import { getJsonObject, putJsonObject } from '../spaces.ts'

const OTHER_INSTALL = '7b1c5f0e-2d94-4c38-8a6f-90e3b7d2c415'
const ADMIN = { headers: { authorization: 'Bearer admin-key' } }

test('the reports of a day add up, and one that was seen before changes nothing', async () => {
  const plane = await startTestControlPlane()
  const mac = await registerDevice(plane.origin)
  const report = async (changes: object) =>
    expect(await mac.send('POST', '/v1/telemetry', usageReport(changes))).toMatchObject({ status: 200 })

  // Sent first, so its snapshot is the one the day should keep: the later reports that count bring
  // none.
  await report({ events: undefined })
  await report({ sentAt: '2026-10-19T12:00:00.000Z', snapshot: undefined })
  await report({ sentAt: '2026-10-19T18:00:00.000Z', snapshot: undefined })
  // The same time as what is stored isn't later, so this repeat adds no events.
  await report({ sentAt: '2026-10-19T18:00:00.000Z', snapshot: undefined })
  // Arrives last but was sent before 18:00, so neither its events nor its recordingCount of 1 may
  // show in the stored day.
  await report({ sentAt: '2026-10-19T12:00:00.000Z', snapshot: { ...SNAPSHOT, recordingCount: 1 } })
  expect(await getJsonObject(plane.store, `telemetry/${INSTALL_ID}/2026-10-19.json`)).toEqual(
    usageReport({
      sentAt: '2026-10-19T18:00:00.000Z',
      events: { ...EVENTS, analyzeRuns: 4, regroupRuns: 2, trashActions: 24 },
    }),
  )
})

test('the summaries leave out the makers’ own Macs', async () => {
  // Made before the plane starts, because its id has to be in the environment that the plane is
  // given.
  const key = makeDevice()
  // One Mac is listed by its device key and one by its install. The space after the comma checks
  // that entries are trimmed.
  const env = { CONTROL_PLANE_OWN_MACS: `${key.keyId}, ${OTHER_INSTALL}` }
  const plane = await startTestControlPlane({ env })
  const mac = await registerDevice(plane.origin)
  const ours = await registerDevice(plane.origin, undefined, key)
  for (const [device, installId] of [
    [mac, INSTALL_ID],
    [ours, '00000000-0000-4000-8000-000000000000'],
    [mac, OTHER_INSTALL],
  ] as const) {
    await device.send('POST', '/v1/telemetry', usageReport({ installId }))
    await device.send('POST', '/v1/telemetry/funnel', funnelReport({ installId }))
  }
  // Lies among the reports but lacks nearly all their fields. The counts below hold only if it is
  // passed over instead of failing the summary.
  await putJsonObject(plane.store, 'telemetry/broken.json', { installId: INSTALL_ID })

  const usage = (query = '') => plane.send('GET', `/v1/telemetry/summary${query}`, ADMIN)
  expect((await usage()).body).toMatchObject({
    summary: { installCount: 1, reportCount: 1, versionCounts: { [ENV.appVersion]: 1 } },
    internalInstalls: 2,
  })
  // The one outside install and the two internal ones make 3.
  expect((await usage('?includeInternal=true')).body).toMatchObject({ summary: { installCount: 3 } })

  const { body: funnel } = await plane.send('GET', '/v1/telemetry/funnel', ADMIN)
  expect(funnel).toMatchObject({
    installCount: 1,
    errors: { model: { disk_full: 1 } },
    lastScreens: { models: 1 },
  })
  // A step that no counted install reached is still listed, with 0.
  expect(funnel.steps.slice(0, 3)).toEqual([
    { id: 'setup.welcome.shown', installs: 1 },
    { id: 'setup.welcome.done', installs: 1 },
    { id: 'setup.models.shown', installs: 0 },
  ])
})

test('only a signed report is taken, and only the administrator reads them', async () => {
  const { origin, send } = await startTestControlPlane()
  expect((await send('POST', '/v1/telemetry', { body: usageReport() })).status).toBe(401)
  expect((await send('POST', '/v1/telemetry/funnel', { body: funnelReport() })).status).toBe(401)
  const mac = await registerDevice(origin)
  // The server alone sets this mark, so a sender who brings it is refused, even with a valid
  // signature.
  expect(await mac.send('POST', '/v1/telemetry', { ...usageReport(), internal: true })).toMatchObject({
    status: 400,
    body: { error: 'unexpected field: internal' },
  })
  for (const path of ['/v1/telemetry/summary', '/v1/telemetry/funnel', '/v1/signups']) {
    expect((await mac.send('GET', path)).status).toBe(401)
  }
})
