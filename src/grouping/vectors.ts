/** From -1 to 1: how much two vectors point the same way. 0 for those that can't be compared. */
export function cosineSimilarity(a: readonly number[], b: readonly number[]) {
  if (a.length !== b.length) return 0
  let product = 0
  let lengthOfA = 0
  let lengthOfB = 0
  for (const [at, value] of a.entries()) {
    const other = b[at] ?? 0
    product += value * other
    lengthOfA += value * value
    lengthOfB += other * other
  }
  return lengthOfA && lengthOfB ? product / Math.sqrt(lengthOfA * lengthOfB) : 0
}
