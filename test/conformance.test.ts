/*
 * Merges the ops of each fixture and compares the outcome with what the fixture expects, under the
 * protocol version in use.
 */
import { expect, test } from 'vitest'
import { buildCheckpoint, checkpointTail } from '../src/container/checkpoint.ts'
import { merge } from '../src/container/merge.ts'
import { SYNC_PROTOCOL_VERSION } from '../src/shared/syncOp.ts'
import { listFixturePaths, loadFixtureFile, projectRecording, readFixturesManifest } from './syncFixtures.ts'

const fixtures = listFixturePaths().map(loadFixtureFile)

test('no fixture is missing, and none is unknown', () => {
  expect(fixtures.map(({ name }) => name).sort()).toEqual(readFixturesManifest())
})

test.each(fixtures)('devices agree on $name', (fixture) => {
  const { ops, thenOps, checkpointAt, expected, protocolVersion } = fixture
  expect(protocolVersion).toBe(SYNC_PROTOCOL_VERSION)
  const all = [...ops, ...(thenOps ?? [])]
  const recordings = merge(all)
  expect(Array.from(recordings.values(), projectRecording)).toEqual(expected)

  if (!checkpointAt) return
  const { deviceId, throughSeq } = checkpointAt
  // Only ops go into the checkpoint, while the tail is taken from all, so thenOps play the part of
  // later news. Together they must merge to the same recordings as the full history.
  const checkpoint = buildCheckpoint(ops, deviceId, throughSeq)
  expect(merge([...checkpoint, ...checkpointTail(all, deviceId, throughSeq)])).toEqual(recordings)
})
