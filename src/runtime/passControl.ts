/** Ends background work over many recordings between two of them. */
export interface PassControl {
  shouldStop: () => boolean
}
