/** Works now, and again and again, without keeping the process alive for it. Answers how to stop. */
export function repeat(work: () => void, everyMs: number) {
  work()
  const timer = setInterval(work, everyMs).unref()
  return () => clearInterval(timer)
}
