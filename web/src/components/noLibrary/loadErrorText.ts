/** The server may send its reason as JSON. */
export function loadErrorText(loadError: string | null) {
  try {
    const { error } = JSON.parse(loadError ?? '')
    if (typeof error === 'string' && error) return error
  } catch {
    // Plain words.
  }
  return loadError || 'Unknown error'
}
