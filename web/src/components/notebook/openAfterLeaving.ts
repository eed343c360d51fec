/**
 * What to open when the open row left its list, by Keep say: the next row that's still there. Null opens nothing;
 * undefined leaves everything as it is.
 */
export function openAfterLeaving(before: readonly string[], now: readonly string[], openId: string | null) {
  const shown = new Set(now)
  if (openId === null || shown.has(openId) || !before.includes(openId)) return undefined
  // Several may have left at once: it goes on behind the last of them.
  const lastGone = before.findLastIndex((id) => !shown.has(id))
  return before.slice(lastGone + 1).find((id) => shown.has(id)) ?? now[0] ?? null
}
