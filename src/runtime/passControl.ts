/** Ends background work over many recordings between two of them. */
export interface PassControl {
  shouldStop: () => boolean
  /** Something new waits for its turn. Work that can be carried on at any time leaves it to that. */
  isAwaited?: () => boolean
}
