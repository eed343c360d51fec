import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { makeCommand, useStandIns } from '../../test/standIns.ts'
import { pretendPlatform } from '../runtime/hostPlatform.ts'
import { loadSyncIdentity, SYNC_IDENTITY_PATH, syncDeviceId } from './identity.ts'

afterEach(() => {
  pretendPlatform()
  rmSync(SYNC_IDENTITY_PATH, { force: true })
})

const ID_OF_THIS_HARDWARE = 'mac:d204824a-c634-4ee4-8211-7907c84474be'

test('a wiped Mac comes back as the device it was', () => {
  useStandIns()
  pretendPlatform('darwin')
  expect(syncDeviceId()).toBe(ID_OF_THIS_HARDWARE)
  rmSync(SYNC_IDENTITY_PATH)
  expect(syncDeviceId()).toBe(ID_OF_THIS_HARDWARE)
})

test('a Mac that is too busy to answer at first is the device it was', () => {
  const { state, pathOf } = useStandIns()
  pretendPlatform('darwin')
  makeCommand(state, 'ioreg', `mkdir '${state}/asked' && exit 1; exec '${pathOf('ioreg')}' "$@"`)
  process.env.PATH = [state, process.env.PATH].join(delimiter)
  expect(syncDeviceId()).toBe(ID_OF_THIS_HARDWARE)
})

test('a Mac that does not tell its hardware gets an id once and keeps it', () => {
  const mac = useStandIns()
  pretendPlatform('darwin')
  mac.refuse('ioreg', 'no')
  const id = syncDeviceId()
  expect(id).toMatch(/^mac:[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/)
  // The hardware would answer from here on, but the stored random id is read first.
  rmSync(`${mac.state}/ioreg.refuse`)
  expect(syncDeviceId()).toBe(id)
})

test('a stored id stands as it is; a file without one is replaced', () => {
  useStandIns()
  pretendPlatform('darwin')
  const kept = '{"syncDeviceId":"mac:earlier"}'
  writeFileSync(SYNC_IDENTITY_PATH, kept)
  expect(loadSyncIdentity()).toEqual({ syncDeviceId: 'mac:earlier', createdAt: expect.any(String) })
  // The missing `createdAt` is filled in only in the answer, not written back.
  expect(readFileSync(SYNC_IDENTITY_PATH, 'utf8')).toBe(kept)

  // A bare prefix or a foreign one is no device id, so the hardware is asked anew.
  for (const damaged of ['{"syncDeviceId":"mac:"}', '{"syncDeviceId":"phone:1"}', '{"syncDev', '[]']) {
    writeFileSync(SYNC_IDENTITY_PATH, damaged)
    expect(syncDeviceId(), damaged).toBe(ID_OF_THIS_HARDWARE)
    expect(JSON.parse(readFileSync(SYNC_IDENTITY_PATH, 'utf8')).syncDeviceId).toBe(ID_OF_THIS_HARDWARE)
  }
})
