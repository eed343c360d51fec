/** Sends what was counted, once a day. No report is made yet, so all of it waits for the first. */
export async function flushTelemetryIfNeeded() {}
