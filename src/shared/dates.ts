export const MONTH_NAMES = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
]

/** "Oct" of 9. */
export const shortMonth = (month: number) => MONTH_NAMES[month]?.slice(0, 3)

/** "2:15 PM" on the clock of whoever reads it. */
export function timeOfDay(date: Date) {
  const hours = date.getHours()
  return `${hours % 12 || 12}:${String(date.getMinutes()).padStart(2, '0')} ${hours < 12 ? 'AM' : 'PM'}`
}

/**
 * "Oct 22, 2026, 2:15 PM". Put together here: the system's own formatting takes a hundred times as long, which a list
 * of thousands shows, and may write a space before "PM" that nobody can type.
 */
export const dateAndTime = (date: Date) =>
  `${shortMonth(date.getMonth())} ${date.getDate()}, ${date.getFullYear()}, ${timeOfDay(date)}`
