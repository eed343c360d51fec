import { useState } from 'react'

/** The line at the foot of Settings. It has room for one message and one error, whoever they come from. */
export function useStatusLine() {
  const [message, setMessage] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  return { message, error, setMessage, setError }
}

export type StatusLine = ReturnType<typeof useStatusLine>
