/*
 * Draws the small icons at the end of a row, from the recording's tags and whether it has only
 * words. Each icon carries its meaning as a label, since the picture alone says nothing to a
 * screen reader.
 */
import { FileText, Guitar, Mic } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Edition } from '#shared/edition.ts'
import type { UiRecording } from '../../data/types.ts'
import { KIND_LABEL, memoKinds } from './memoKinds.ts'

const TEXT_ONLY_TIP = 'Text only — no recording yet'

const KIND_ICON = { lyric: Mic, music: Guitar }

interface IconNoteProps {
  label: string
  children: ReactNode
}

/**
 * One label serves both the screen reader and the tooltip, so the two can't differ.
 */
const IconNote = ({ label, children }: IconNoteProps) => (
  <span role="img" aria-label={label} data-tip={label}>
    {children}
  </span>
)

/** What a row's idea is: words, music or both, and whether it's only written down. */
export function RecordingTypes({
  recording: { tags, wordsOnly },
  edition,
}: {
  recording: UiRecording
  edition: Edition | null
}) {
  const kinds = memoKinds(tags, edition)
  // Without this a row with nothing to show would get an empty group that is still announced. A
  // text-only idea with the kind lyric gets two icons, the sheet first and then the microphone.
  if (!wordsOnly && kinds.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset can't stand in a button
    <span role="group" aria-label="Recording type" className="row-end">
      {wordsOnly && (
        <IconNote label={TEXT_ONLY_TIP}>
          <FileText className="size-3.5" />
        </IconNote>
      )}
      {kinds.map((kind) => {
        const Icon = KIND_ICON[kind]
        return (
          <IconNote key={kind} label={KIND_LABEL[kind]}>
            <Icon className="size-3.5" />
          </IconNote>
        )
      })}
    </span>
  )
}
