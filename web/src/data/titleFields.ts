/*
 * Decides what a recording is called and whether anybody has named it. A suggestion comes first,
 * then the name Voice Memos shows, the stored title, the time of recording and at last fixed
 * words. The shown name and the stored one are kept apart, because the stored one is what tells
 * whether the recording was named.
 */
import type { ApiRecording } from '#shared/apiRecording.ts'
import { dateAndTime } from '#shared/dates.ts'
import { NEW_RECORDING_TITLE, TIMESTAMP_TITLE } from '#shared/placeholderTitles.ts'
import type { UiRecording } from './types.ts'

export type DisplayTitle = Pick<
  UiRecording,
  'title' | 'originalTitle' | 'suggestedTitle' | 'isUntitled' | 'titleUserEdited'
>

/** The name alone. */
export const titleFieldsOf = ({
  title,
  originalTitle,
  suggestedTitle,
  isUntitled,
  titleUserEdited,
}: DisplayTitle): DisplayTitle => ({ title, originalTitle, suggestedTitle, isUntitled, titleUserEdited })

type TitledRecording = Pick<
  ApiRecording,
  'originalTitle' | 'title' | 'suggestedTitle' | 'voiceMemosName' | 'recordedAt'
> & { titleSuggestion: Pick<NonNullable<ApiRecording['titleSuggestion']>, 'userEdited'> | null }

const isPlaceholder = (name: string) => TIMESTAMP_TITLE.test(name) || NEW_RECORDING_TITLE.test(name)

/**
 * The name a recording is shown under. Voice Memos shows "New Recording 2" where the store keeps a timestamp: people
 * see the first, and the second tells that nobody named it.
 */
export function displayTitle(recording: TitledRecording): DisplayTitle {
  const { suggestedTitle, recordedAt } = recording
  // Beside a suggestion the plain title isn't taken for the original, so originalTitle can be null
  // there.
  const storedTitle = recording.originalTitle ?? (suggestedTitle ? null : recording.title)
  // An empty name counts as none, which is why this isn't a "??".
  const sourceName = recording.voiceMemosName || storedTitle || null
  if (suggestedTitle) {
    return {
      title: suggestedTitle,
      originalTitle: sourceName,
      suggestedTitle,
      isUntitled: false,
      titleUserEdited: recording.titleSuggestion?.userEdited ?? false,
    }
  }
  // NaN makes an invalid date; null itself would be read as the start of 1970.
  const time = new Date(recordedAt ?? Number.NaN)
  // With a timestamp stored and "Bridge idea" shown, the title is "Bridge idea" and isUntitled is
  // true. The shown name is judged only where no title is stored.
  return {
    title: sourceName ?? (Number.isNaN(time.getTime()) ? 'Untitled Recording' : dateAndTime(time)),
    originalTitle: sourceName,
    suggestedTitle: null,
    isUntitled: sourceName === null || isPlaceholder(storedTitle || sourceName),
    titleUserEdited: false,
  }
}
