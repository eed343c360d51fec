/*
 * Writes the user's own labels, ratings, notes and trims into recordings. Single actions name an
 * id, while the BULK ones work on selectedIds and leave the selection standing.
 */
import { applyTriageTags } from '../../data/triage.ts'
import type { Category, UiRecording } from '../../data/types.ts'
import { type Effects, updateEvery, updateMany, updateRecording } from '../libraryState.ts'

/**
 * The category is held twice, on the recording and in its classification, and both must change
 * together.
 */
const ownCategory =
  (category: Category) =>
  ({ classification }: UiRecording): Partial<UiRecording> => ({
    category,
    classification: { ...classification, category, categorySource: 'user' },
  })

/** What the user says a recording is, and what they think of it. */
export const labels = {
  SET_CATEGORY: (state, { id, category }) => updateRecording(state, id, ownCategory(category)),
  BULK_SET_CATEGORY: (state, { category }) => updateMany(state, state.selectedIds, ownCategory(category)),
  // The source 'user' is what makes a background refresh keep this style over the server's;
  // SET_ROLE relies on the same mark.
  SET_CONTENT_STYLE: (state, { id, contentStyle }) =>
    updateRecording(state, id, ({ classification }) => ({
      contentStyle,
      classification: { ...classification, contentStyle, contentStyleSource: 'user' },
    })),
  SET_ROLE: (state, { id, role }) =>
    updateRecording(state, id, ({ classification }) => ({
      classification: { ...classification, suggestedRole: role, roleSource: 'user' },
    })),

  // The tier is kept among the tags, so there is no field of its own to set.
  SET_TRIAGE: (state, { id, triage }) =>
    updateRecording(state, id, ({ tags }) => ({ tags: applyTriageTags(tags, triage) })),
  // Any tier but backlog counts as a review. Backlog leaves reviewed untouched, because spreading
  // false adds no field.
  BULK_SET_TRIAGE: (state, { triage }) =>
    updateMany(state, state.selectedIds, ({ tags }) => ({
      tags: applyTriageTags(tags, triage),
      ...(triage !== 'backlog' && { reviewed: true }),
    })),
  MARK_REVIEWED: (state, { id, reviewed }) => updateRecording(state, id, () => ({ reviewed })),
  BULK_MARK_REVIEWED: (state, { reviewed }) => updateMany(state, state.selectedIds, () => ({ reviewed })),

  SET_RATING: (state, { id, rating }) => updateRecording(state, id, () => ({ rating })),
  SET_NOTE: (state, { id, note }) => updateRecording(state, id, () => ({ note })),
  SET_TRIM: (state, { id, trimStartSeconds, trimEndSeconds }) =>
    updateRecording(state, id, () => ({ trimStartSeconds, trimEndSeconds })),

  SET_LABELS(state, { items }) {
    const changes = new Map<string, Partial<UiRecording>>()
    // Several items for one id are merged, later fields winning: a note and then reviewed for A
    // become one change with both.
    for (const { id, ...given } of items) changes.set(id, { ...changes.get(id), ...given })
    // Recordings without an item get an empty change.
    return updateEvery(state, ({ id }) => changes.get(id) ?? {})
  },
} satisfies Partial<Effects>
