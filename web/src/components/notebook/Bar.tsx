/** Between things that stand in one line. */
export const Bar = () => (
  <span aria-hidden className="text-line">
    |
  </span>
)
