const OUTSIDE_SCHEMES = ['x-apple.systempreferences:', 'http:', 'https:', 'mailto:']

/**
 * Where a link belongs. Only the app's own pages may fill the window, since they get the microphone; what the system has no
 * business with goes nowhere.
 */
export function placeOfLink(link: string, origin: string): 'window' | 'outside' | 'nowhere' {
  if (!URL.canParse(link)) return 'nowhere'
  const url = new URL(link)
  if (url.origin === origin || (url.protocol === 'http:' && url.hostname === 'localhost')) return 'window'
  return OUTSIDE_SCHEMES.includes(url.protocol) ? 'outside' : 'nowhere'
}
