import { accept, readIfJson, recordingPath, request } from './requests.ts'

/** Cuts a part of a recording into a track of its own. Answers the new track's id. */
export async function createSnippet(id: string, range: { startSeconds: number; endSeconds: number }) {
  const query = new URLSearchParams(Object.entries(range).map(([name, seconds]) => [name, String(seconds)]))
  const reply = await request(`${recordingPath(id, 'snippet')}?${query}`, { method: 'POST' })
  const clip = await accept<{ id: string }>(reply, {
    failed: "Couldn't make the snippet.",
    read: readIfJson,
    isWhole: (answer) => Boolean(answer.id),
  })
  return clip.id
}
