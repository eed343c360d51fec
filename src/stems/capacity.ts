import { macCommand } from '../runtime/binaries.ts'
import { detectMachineProfile, memoryHeadroom } from '../runtime/hardware.ts'
import { isMac } from '../runtime/hostPlatform.ts'
import { askCommand } from '../runtime/runChild.ts'

export const MAX_SEPARATOR_THREADS = 8

const GIB = 2 ** 30
/** What one run on one chunk takes at its height. */
export const PREDICTED_CHUNK_PEAK_RSS_BYTES = 3.5 * GIB
const ADMISSION_HEADROOM_BYTES = 0.5 * GIB

const PROBE_TIMEOUT_MS = 500

/** Null once the Mac couldn't tell. */
let probedCores: number | null | undefined

function probePerformanceCores() {
  const sysctl = macCommand('/usr/sbin/sysctl')
  const answer = askCommand(sysctl, ['-n', 'hw.perflevel0.logicalcpu'], { timeoutMs: PROBE_TIMEOUT_MS })
  const count = Number(answer)
  return Number.isInteger(count) && count > 0 ? count : null
}

/** The cores that are worth a thread: everyone would wait for one on a slow core. */
export function performanceCoreCount() {
  if (isMac() && probedCores === undefined) probedCores = probePerformanceCores()
  return probedCores ?? Math.max(1, detectMachineProfile().cpuCount - 2)
}

/** As many as asked for; otherwise one core stays free for the app. */
export function separatorThreads(requested = 0, cores = performanceCoreCount()) {
  if (requested >= 1) return Math.floor(requested)
  return Math.min(cores <= 2 ? cores : cores - 1, MAX_SEPARATOR_THREADS)
}

/** Whether there is memory for a separation just now. */
export const canAdmitSeparation = ({
  predictedPeakRssBytes = PREDICTED_CHUNK_PEAK_RSS_BYTES,
  headroomBytes = ADMISSION_HEADROOM_BYTES,
} = {}) => memoryHeadroom().freeBytes >= predictedPeakRssBytes + headroomBytes
