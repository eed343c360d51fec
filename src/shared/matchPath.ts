/**
 * The named segments of a path, decoded, or null for another path. A name such as `:id` stands for exactly one segment.
 * Compares the raw path and decodes afterwards: an id may hold an encoded slash.
 */
export function matchPath(pattern: string, pathname: string): Record<string, string> | null {
  const wanted = pattern.split('/')
  const given = pathname.split('/')
  if (wanted.length !== given.length) return null
  const named: [string, string][] = []
  for (const [at, segment] of wanted.entries()) {
    const value = given[at] ?? ''
    if (segment.startsWith(':') && value) named.push([segment.slice(1), value])
    else if (segment !== value) return null
  }
  return Object.fromEntries(named.map(([name, value]) => [name, decodeURIComponent(value)]))
}
