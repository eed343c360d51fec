/** "5 Jan" or "Jan 5", as the user's system has it. */
export const shortDay = (time: string) =>
  new Date(time).toLocaleDateString(undefined, { day: 'numeric', month: 'short' })
