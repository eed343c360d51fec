import { X } from 'lucide-react'
import { isReservedTag } from '#shared/tags.ts'
import type { UiRecording } from '../../data/types.ts'
import { useLibrary } from '../../state/library.tsx'
import { TagField } from './TagField.tsx'

/** The user's own tags on a track. */
export function TrackTags({ recording }: { recording: UiRecording }) {
  const { dispatch } = useLibrary()
  const { id } = recording
  const own = recording.tags.filter((tag) => !isReservedTag(tag))
  return (
    <div className="flex min-w-0 flex-wrap items-center gap-2">
      {own.map((tag) => (
        <span key={tag} className="tag">
          <span className="truncate">{tag}</span>
          <button
            type="button"
            aria-label={`Remove tag ${tag}`}
            onClick={() => dispatch({ type: 'REMOVE_TAG', id, tag })}
          >
            <X aria-hidden className="size-3.5" />
          </button>
        </span>
      ))}
      <TagField key={id} own={own} onAdd={(tag) => dispatch({ type: 'ADD_TAG', id, tag })} />
    </div>
  )
}
