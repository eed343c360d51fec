/** Saves one value after the other, in the order in which they were given, and none that is already saved. */
export function createAutosave<Value>(
  write: (value: Value) => Promise<unknown>,
  keyOf: (value: Value) => string,
  initial?: Value | null,
) {
  let savedKey = initial === null || initial === undefined ? null : keyOf(initial)
  let last = Promise.resolve()

  async function saveNow(value: Value) {
    const key = keyOf(value)
    if (key === savedKey) return
    await write(value)
    savedKey = key
  }

  return {
    /** Fails for whoever asked for it; those that follow are saved all the same. */
    save(value: Value) {
      const saving = last.then(() => saveNow(value))
      last = saving.catch(() => {})
      return saving
    },
  }
}
