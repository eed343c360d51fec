/** What a line of a note looks like to whoever leafs through it. Words are told by their ASCII letters alone. */

export const PRONOUN_RE = /\b(?:i|you|me|my|mine|we|our|us|your|she|he|they|them|him|her)\b/i

export const MARKER_RE =
  /\b(?:verse|chorus|prechorus|pre-chorus|bridge|hook|intro|outro|refrain|capo|v[1-4]|c[12])\b/i

/** A single chord is no chord line: it may as well be a grade or an initial. */
export const CHORD_LINE_RE =
  /^(?:\(?[A-G][#b]?(?:maj7|maj|min|m7|m|dim|aug|sus[24]?|add\d|7|9|11|13)?(?:\/[A-G][#b]?)?\)?\s*){2,}$/

export const BULLET_RE = /^(?:[-*•☐☑✓]|\d+[.)]|\d+\s+-\s|[a-z]\))/i

export const STREET_RE =
  /\b\d{1,5}\s+(?:[a-z\d.'-]+\s+){0,4}(?:st|street|ave|avenue|rd|road|blvd|boulevard|lane|ln|dr|drive|way|ct|court|pl|place)\b|\b(?:apt|suite|ste|unit)\.?\s*#?\d/i

/** Of the United States, and of the United Kingdom. */
export const POSTCODE_RE = /\b[A-Z]{2}\s+\d{5}(?:-\d{4})?\b|\b[A-Z]{1,2}\d[A-Z\d]?\s*\d[A-Z]{2}\b/

export const RECEIPT_RE =
  /[$€£¥]\s?\d|\d[.,]\d{2}\s?(?:usd|eur|gbp)\b|\b(?:qty|total|subtotal|tax)\b|\bx\d+\b/i

const PHONE_RUN_RE = /[+(]?\d[\d\s().-]{5,}\d/g

export const digitsIn = (text: string) => text.match(/\d/g)?.length ?? 0

export const isPhoneLine = (line: string) =>
  Array.from(line.matchAll(PHONE_RUN_RE), ([run]) => digitsIn(run)).some(
    (digits) => digits >= 7 && digits <= 15,
  )
