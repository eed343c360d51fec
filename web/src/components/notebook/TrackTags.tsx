/*
 * Shows a track's tags, each with a button to remove it, and the field that adds more. Both ways
 * end in an action to the library, and the changed recording comes back as a prop.
 */
import { X } from 'lucide-react'
import { type MouseEvent, useRef } from 'react'
import { isReservedTag } from '#shared/tags.ts'
import { trackKey } from '../../data/trackKey.ts'
import type { UiRecording } from '../../data/types.ts'
import { isSecondPress } from '../../lib/secondPress.ts'
import { useLibrary } from '../../state/library.tsx'
import { TagField } from './TagField.tsx'

/** The user's own tags on a track. */
export function TrackTags({ recording }: { recording: UiRecording }) {
  const { dispatch } = useLibrary()
  const { id } = recording
  // Reserved tags are neither shown nor counted towards the field's limit.
  const own = recording.tags.filter((tag) => !isReservedTag(tag))
  const field = useRef<HTMLInputElement>(null)

  const remove = (tag: string) => (event: MouseEvent) => {
    // Once a tag is gone the next one moves into its place, where a second press would remove it
    // too.
    if (isSecondPress(event)) return
    dispatch({ type: 'REMOVE_TAG', id, tag })
    // The pressed button goes: whoever works by keys goes on in the field.
    if (event.detail === 0) field.current?.focus()
  }

  return (
    <div className="flex min-w-0 flex-wrap items-center gap-2">
      {own.map((tag) => (
        <span key={tag} className="tag">
          <span className="truncate" title={tag}>
            {tag}
          </span>
          <button type="button" aria-label={`Remove tag ${tag}`} onClick={remove(tag)}>
            <X aria-hidden className="size-3.5" />
          </button>
        </span>
      ))}
      <TagField
        key={trackKey(recording)}
        ref={field}
        own={own}
        onAdd={(tag) => dispatch({ type: 'ADD_TAG', id, tag })}
      />
    </div>
  )
}
