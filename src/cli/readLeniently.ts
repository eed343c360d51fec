/**
 * Reads arguments from left to right. The option takes what follows it, whatever that is, and the last one holds. All else is a
 * switch, and nobody asks for those that a command doesn't know.
 */
export function readLeniently(args: readonly string[], option: string) {
  const rest = [...args]
  const switches = new Set<string>()
  let value: string | undefined
  for (let name = rest.shift(); name !== undefined; name = rest.shift()) {
    if (name === option && rest[0]) value = rest.shift()
    else switches.add(name)
  }
  return { value, switches }
}
