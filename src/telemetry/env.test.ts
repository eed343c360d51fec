import { expect, test } from 'vitest'
import { validateTelemetryPayload } from '../../control-plane/src/telemetry.ts'
import { usageReport } from '../../control-plane/test/sampleReports.ts'
import { buildTelemetryEnv } from './env.ts'

test('the control plane takes what is told of this machine', () => {
  const env = buildTelemetryEnv()
  expect(validateTelemetryPayload(usageReport({ env }))).toMatchObject({ ok: true, payload: { env } })
})
