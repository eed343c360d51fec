import { tagsAfterEdit } from '#shared/tags.ts'
import { titleFieldsOf } from '../data/titleFields.ts'
import { recordingNowOf } from '../data/trackKey.ts'
import type { TriageState } from '../data/triage.ts'
import type { UiRecording } from '../data/types.ts'
import { labelPatchesFor } from './libraryRequests.ts'
import type { ActionOf, ActionType, LabelItem, LibraryAction, LibraryState } from './libraryState.ts'
import { archive, hold, keep, rename, reprocess, restore } from './trackCommands.ts'

export const UNDO_CAP = 20

export type UndoEntry = Readonly<{
  /** What the menu says after "Undo". */
  label: string
  /** Dispatched in their order. */
  inverse: readonly LibraryAction[]
  /** The one recording whose triage or reviewed mark this takes back. */
  triageOf?: string
  /** The tags that the change gave each recording. What others did to them since isn't taken back with it. */
  tagsGiven?: ReadonlyMap<string, readonly string[] | undefined>
  /** The edit that this takes back, where it's saved again and again: it stays one step. */
  edit?: string
  /** What was asked for at once, though it's done one after another: it's one step. */
  request?: symbol | undefined
  /** Takes back what no action can, and answers what there is to say after the label. */
  run?: () => Promise<string>
}>

export const TRIAGE_LABEL: Record<TriageState, string> = {
  keepers: keep.label,
  hold: hold.label,
  backlog: 'Backlog',
}
const REVIEWED_LABEL = 'Reviewed'

/** Those of the ids that are still listed. */
function listed({ recordings }: LibraryState, ids: readonly string[]) {
  const byId = new Map(recordings.map((recording) => [recording.id, recording]))
  return ids.flatMap((id) => byId.get(id) ?? [])
}

function archived(
  state: LibraryState,
  ids: readonly string[],
  type: 'ARCHIVE' | 'RESTORE',
): UndoEntry | null {
  const changed = listed(state, ids).filter(({ trashed }) => trashed === (type === 'RESTORE'))
  if (!changed.length) return null
  const inverse = {
    type: type === 'ARCHIVE' ? 'RESTORE' : 'ARCHIVE',
    ids: changed.map(({ id }) => id),
  } as const
  return { label: (type === 'ARCHIVE' ? archive : restore).label, inverse: [inverse] }
}

/** Puts labels back as they are now. */
function relabelled(
  label: string,
  recordings: readonly UiRecording[],
  labelsOf: (recording: UiRecording) => Omit<LabelItem, 'id'>,
): UndoEntry | null {
  const items = recordings.map((recording) => ({ id: recording.id, ...labelsOf(recording) }))
  return items.length ? { label, inverse: [{ type: 'SET_LABELS', items }] } : null
}

const tagsOf = ({ tags }: UiRecording) => ({ tags })
const reviewedOf = ({ reviewed }: UiRecording) => ({ reviewed })
const about = (triageOf: string, entry: UndoEntry | null) => entry && { ...entry, triageOf }

type Undo<T extends ActionType> = (state: LibraryState, action: ActionOf<T>) => UndoEntry | null

/** The actions that can be taken back. */
const UNDO: { [T in ActionType]?: Undo<T> } = {
  ARCHIVE: (state, { ids }) => archived(state, ids, 'ARCHIVE'),
  RESTORE: (state, { ids }) => archived(state, ids, 'RESTORE'),
  CONFIRM(state) {
    const question = state.confirmation
    if (question?.kind === 'trash_one') return archived(state, [question.id], 'ARCHIVE')
    return question?.kind === 'trash_many' ? archived(state, question.ids, 'ARCHIVE') : null
  },

  SET_TRIAGE: (state, { id, triage }) =>
    about(id, relabelled(TRIAGE_LABEL[triage], listed(state, [id]), tagsOf)),
  MARK_REVIEWED(state, { id, reviewed }) {
    const changed = listed(state, [id]).filter((recording) => recording.reviewed !== reviewed)
    return about(id, relabelled(REVIEWED_LABEL, changed, reviewedOf))
  },
  BULK_SET_TRIAGE: (state, { triage }) =>
    relabelled(TRIAGE_LABEL[triage], listed(state, state.selectedIds), ({ tags, reviewed }) => ({
      tags,
      reviewed,
    })),

  ADD_TAG: (state, { id }) => relabelled('Add tag', listed(state, [id]), tagsOf),
  BULK_ADD_TAG: (state, { ids }) => relabelled('Add tag', listed(state, ids), tagsOf),
  REMOVE_TAG: (state, { id }) => relabelled('Remove tag', listed(state, [id]), tagsOf),
  BULK_REMOVE_TAG: (state, { ids }) => relabelled('Remove tag', listed(state, ids), tagsOf),

  RENAME(state, { id, title }) {
    const [recording] = listed(state, [id])
    if (!recording || recording.title === title) return null
    const before = titleFieldsOf(recording)
    return {
      label: rename.label,
      // A name that nobody typed doesn't become the user's own: a machine may find a better one.
      inverse: [
        before.titleUserEdited
          ? { type: 'RENAME', id, title: before.title, takesBack: title }
          : { type: 'WITHDRAW_TITLE', id, title, before },
      ],
    }
  },
  /** A machine's new name also takes the place of one that the user gave, which exists nowhere else then. */
  APPLY_TITLE_SUGGESTION(state, { id, title, request }) {
    const [recording] = listed(state, [id])
    if (!title || !recording?.titleUserEdited || recording.title === title) return null
    return {
      label: reprocess.label,
      request,
      inverse: [{ type: 'RENAME', id, title: recording.title, takesBack: title }],
    }
  },
}

/** What takes the action back, from the state before it; null when it isn't remembered. */
export function undoEntryFor<T extends ActionType>(state: LibraryState, action: ActionOf<T>) {
  const type: T = action.type
  const undo: Undo<T> | undefined = UNDO[type]
  const entry = undo?.(state, action)
  if (!entry) return null
  const patches = labelPatchesFor(state, action) ?? []
  return { ...entry, tagsGiven: new Map(patches.map(({ id, tags }) => [id, tags])) }
}

const setsReviewedBack = ({ inverse }: UndoEntry) =>
  inverse.some(
    (action) => action.type === 'SET_LABELS' && action.items.some(({ reviewed }) => reviewed !== undefined),
  )

const withMore = (step: UndoEntry, { inverse }: UndoEntry) => ({
  ...step,
  inverse: [...step.inverse, ...inverse],
})

/** A Keep or Hold marks its recording as reviewed too: one step for the user, so one undo. */
export function pushUndo(stack: readonly UndoEntry[], entry: UndoEntry): readonly UndoEntry[] {
  const { request } = entry
  // It keeps its place: what the user did since is taken back before it.
  if (request && stack.some((step) => step.request === request)) {
    return stack.map((step) => (step.request === request ? withMore(step, entry) : step))
  }
  const newest = stack.at(-1)
  const belongsToNewest =
    entry.label === REVIEWED_LABEL &&
    entry.triageOf !== undefined &&
    entry.triageOf === newest?.triageOf &&
    newest.label !== REVIEWED_LABEL
  if (!belongsToNewest) {
    const others = entry.edit === undefined ? stack : stack.filter(({ edit }) => edit !== entry.edit)
    return [...others, entry].slice(-UNDO_CAP)
  }
  // The first mark remembers how it was; a later one would put back what lay between.
  if (setsReviewedBack(newest)) return stack
  return stack.with(-1, withMore(newest, entry))
}

/** What takes a change back now: a words-only track may have become a recording since, or got tags on the phone. */
export function inverseNow({ inverse, tagsGiven }: UndoEntry, recordings: readonly UiRecording[]) {
  // A change may be about thousands, and nearly all are still listed.
  const byId = new Map(recordings.map((recording) => [recording.id, recording]))
  const nowOf = (id: string) => byId.get(id) ?? recordingNowOf(recordings, id)
  const idNow = (id: string) => nowOf(id)?.id ?? id
  const labelsNow = ({ id, tags, ...labels }: LabelItem): LabelItem => ({
    ...labels,
    id: idNow(id),
    ...(tags && { tags: tagsAfterEdit(nowOf(id)?.tags ?? tags, tagsGiven?.get(id) ?? tags, tags) }),
  })
  return inverse.map((action): LibraryAction => {
    if ('items' in action) return { ...action, items: action.items.map(labelsNow) }
    if ('ids' in action) return { ...action, ids: action.ids.map(idNow) }
    return 'id' in action && action.id !== null ? { ...action, id: idNow(action.id) } : action
  })
}

export const popUndo = (stack: readonly UndoEntry[]) => ({
  entry: stack.at(-1) ?? null,
  rest: stack.slice(0, -1),
})

export function undoMenuLabel(stack: readonly UndoEntry[]) {
  const newest = stack.at(-1)
  return newest ? `Undo ${newest.label}` : 'Undo'
}
