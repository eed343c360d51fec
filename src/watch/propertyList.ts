/**
 * Turns nested values into the lines of an XML property list. Arrays and dictionaries recurse
 * through linesOf, and element indents what they hold by two more spaces at each level. False has
 * no form here, so a setting that is off must be left out.
 */
export type PropertyListValue = string | number | true | readonly string[] | PropertyListDict
export interface PropertyListDict {
  [key: string]: PropertyListValue
}

const HEAD = [
  '<?xml version="1.0" encoding="UTF-8"?>',
  '<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">',
  '<plist version="1.0">',
]

/**
 * The ampersand goes first: after the others, it would turn &lt; into &amp;lt;.
 */
const escapeXml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')

function element(name: string, inner: readonly string[]) {
  return [`<${name}>`, ...inner.map((line) => `  ${line}`), `</${name}>`]
}

function linesOf(value: PropertyListValue): string[] {
  if (value === true) return ['<true/>']
  if (typeof value === 'number') return [`<integer>${value}</integer>`]
  if (typeof value === 'string') return [`<string>${escapeXml(value)}</string>`]
  if (Array.isArray(value)) return element('array', value.flatMap(linesOf))
  // The cast is needed because Array.isArray doesn't rule out a readonly array for the type
  // checker.
  const entries = Object.entries(value as PropertyListDict)
  return element(
    'dict',
    entries.flatMap(([key, inner]) => [`<key>${escapeXml(key)}</key>`, ...linesOf(inner)]),
  )
}

/** The text of a property list, as macOS reads it. */
export const propertyListXml = (dict: PropertyListDict) =>
  [...HEAD, ...linesOf(dict), '</plist>', ''].join('\n')
