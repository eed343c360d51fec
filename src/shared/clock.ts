function clockText(seconds: number) {
  const whole = Number.isFinite(seconds) ? Math.max(0, seconds) : 0
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

/** How far something has got: a second counts once it's over, so 59.9 s is "0:59". */
export const elapsedClock = (seconds: number) => clockText(Math.floor(seconds))

/** A point or a length to the nearest second: 59.6 s is "1:00". */
export const nearestClock = (seconds: number) => clockText(Math.round(seconds))
