import { join } from 'node:path'
import { WORKBENCH_HOME } from '../filesystem/paths.ts'
import { readTimeFile, writeTimeFile } from '../filesystem/timeFile.ts'
import type { SyncOp } from '../shared/syncOp.ts'

export const DEV_RESET_HORIZON_PATH = join(WORKBENCH_HOME, 'dev-reset-horizon.json')

/** Notes when a developer emptied the library: what was sorted before stays out of it when other devices tell it again. */
export const writeDevResetHorizon = (at = new Date(), path = DEV_RESET_HORIZON_PATH) =>
  writeTimeFile(path, at)

/** In milliseconds; null on every Mac where no developer ever did that. */
export const readDevResetHorizon = (path = DEV_RESET_HORIZON_PATH) => readTimeFile(path)

const SORTING = ['tag.add', 'tag.remove', 'reviewed.set', 'rating.set', 'state.resurrect']

/** A deletion is none: what is gone for good doesn't come back for a new start. */
const isSorting = ({ type, payload }: SyncOp) =>
  SORTING.includes(type) || (type === 'state.set' && payload.state !== 'deleted')

export const withoutSortingBefore = (ops: readonly SyncOp[], horizon: number | null) =>
  horizon === null ? ops : ops.filter((op) => !isSorting(op) || Date.parse(op.timestamp) >= horizon)
