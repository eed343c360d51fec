export type Random = () => number

/** The same seeds always give the same numbers, each from 0 up to 1. */
export function seededRandom(seed: number, stream: number): Random {
  let state = Math.imul(seed + 1, 0x9e3779b1) ^ Math.imul(stream + 1, 0x85ebca6b)
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}

export const between = (random: Random, low: number, high: number) => low + random() * (high - low)

/** Starts over at the end of the list. */
export function cycle<T>(list: readonly T[], index: number): T {
  const item = list[index % list.length]
  if (item === undefined) throw new Error('An empty list has nothing to choose from')
  return item
}

export const pick = <T>(random: Random, list: readonly T[]) => cycle(list, Math.floor(random() * list.length))
