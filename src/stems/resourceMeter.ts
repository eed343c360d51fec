import { macCommand } from '../runtime/binaries.ts'
import { askCommand } from '../runtime/runChild.ts'

const LOOK_EVERY_MS = 1000
const LOOK_TIMEOUT_MS = 500

export interface MeasuredResources {
  /** The most memory that was seen in use. */
  peakRssBytes?: number
  meanCpuPercent?: number
}

/** Looks every second at what running tools take from the machine. Some tools end before it sees anything. */
export class ResourceMeter {
  #looks = 0
  #peakRssBytes = 0
  #cpuPercentSum = 0

  /** Watches each process that the work starts, one at a time. */
  async during<Result>(work: (onStart: (pid: number) => void) => Promise<Result>) {
    let timer: NodeJS.Timeout | undefined
    try {
      return await work((pid) => {
        clearInterval(timer)
        this.#look(pid)
        timer = setInterval(() => this.#look(pid), LOOK_EVERY_MS)
      })
    } finally {
      clearInterval(timer)
    }
  }

  #look(pid: number) {
    const args = ['-o', 'rss=', '-o', '%cpu=', '-p', String(pid)]
    const answer = askCommand(macCommand('/bin/ps'), args, { timeoutMs: LOOK_TIMEOUT_MS })
    const [kibibytes = Number.NaN, cpuPercent = Number.NaN] = answer?.split(/\s+/).map(Number) ?? []
    if (!Number.isFinite(kibibytes) || !Number.isFinite(cpuPercent)) return
    this.#looks++
    this.#peakRssBytes = Math.max(this.#peakRssBytes, Math.round(kibibytes * 1024))
    this.#cpuPercentSum += cpuPercent
  }

  get measured(): MeasuredResources {
    return {
      ...(this.#peakRssBytes > 0 && { peakRssBytes: this.#peakRssBytes }),
      ...(this.#looks > 0 && { meanCpuPercent: this.#cpuPercentSum / this.#looks }),
    }
  }
}
