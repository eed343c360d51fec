/** One JSON object a line, on standard output. Never given a key, a credential or what somebody wrote. */
export function log(event: string, fields: Record<string, unknown> = {}) {
  process.stdout.write(
    `${JSON.stringify({ timestamp: new Date().toISOString(), ...fields, message: event })}\n`,
  )
}
