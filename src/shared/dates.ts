const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/**
 * "Oct 22, 2026, 2:15 PM" on the clock of whoever reads it. Put together here: the system's own formatting takes a
 * hundred times as long, which a list of thousands shows, and may write a space before "PM" that nobody can type.
 */
export function dateAndTime(date: Date) {
  const hours = date.getHours()
  const time = `${hours % 12 || 12}:${String(date.getMinutes()).padStart(2, '0')} ${hours < 12 ? 'AM' : 'PM'}`
  return `${MONTHS[date.getMonth()]} ${date.getDate()}, ${date.getFullYear()}, ${time}`
}
