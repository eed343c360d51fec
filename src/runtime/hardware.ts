import { availableParallelism, freemem, totalmem } from 'node:os'

export interface MachineProfile {
  totalMemoryBytes: number
  /** Rounded to one decimal, so that a Mac reporting 15.96 GiB counts as 16. */
  totalMemoryGiB: number
  cpuCount: number
}

const GIB = 2 ** 30
const oneDecimal = (value: number) => Math.round(value * 10) / 10

export function detectMachineProfile(): MachineProfile {
  const totalMemoryBytes = totalmem()
  return {
    totalMemoryBytes,
    totalMemoryGiB: oneDecimal(totalMemoryBytes / GIB),
    cpuCount: availableParallelism(),
  }
}

/** A machine of another size, to see which models it would be given. */
export const machineProfileFromGiB = (gib: number, cpuCount = 8): MachineProfile => ({
  totalMemoryBytes: Math.round(gib * GIB),
  totalMemoryGiB: oneDecimal(gib),
  cpuCount,
})

export const describeMachine = (machine = detectMachineProfile()) =>
  `${machine.totalMemoryGiB} GiB RAM, ${machine.cpuCount} cores`

/** What memory there is just now. */
export const memoryHeadroom = () => ({ freeBytes: freemem(), totalBytes: totalmem() })
