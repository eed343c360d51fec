/** How often each name was met. */
export type Counts = Record<string, number>

/** Has no prototype, since what is counted may have any name, "constructor" too. */
export const noCounts = (): Counts => Object.create(null)

export function addCounts(totals: Counts, counts: Counts) {
  for (const [name, count] of Object.entries(counts)) totals[name] = (totals[name] ?? 0) + count
}
