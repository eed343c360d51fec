/** "Oct 22, 2026, 2:15 PM" on the clock of whoever reads it. */
export const dateAndTime = (date: Date) =>
  date
    .toLocaleString('en-US', {
      month: 'short',
      day: 'numeric',
      year: 'numeric',
      hour: 'numeric',
      minute: '2-digit',
    })
    // Some systems put a narrow space before "PM", which people can't type in a search.
    .replace(/\u202f/g, ' ')
