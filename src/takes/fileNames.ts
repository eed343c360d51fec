import { fileStemForSourceId, isWordsOnlyId } from '../shared/sourceIds.ts'

/**
 * What the app records has its id for a name, so a listing reads nothing. Names that begin with a dot belong to files
 * still being written and are never listed.
 */
export const takeAudioFileName = (sourceId: string, extension = '.m4a') =>
  `${fileStemForSourceId(sourceId)}${extension}`

export const takePartialWavName = (sourceId: string) => `.${fileStemForSourceId(sourceId)}.part.wav`

export const takePartialM4aName = (sourceId: string) => `.${fileStemForSourceId(sourceId)}.part.m4a`

export const takeLockName = (sourceId: string) => `.${fileStemForSourceId(sourceId)}.lock`

export const takeSidecarName = (sourceId: string) => `${fileStemForSourceId(sourceId)}.meta.json`

/** Ids also come from outside. Only one like those the app gives out may name a file. */
export const isIdOfTakeFile = (sourceId: string) => /^(take|rec|note):[0-9a-f-]+$/i.test(sourceId)

const FINISHED = /^(take|rec)-([0-9a-f-]+)\.(m4a|wav)$/i
const PARTIAL_WAV = /^\.(take|rec)-([0-9a-f-]+)\.part\.wav$/i
/** What is of no use once nobody works on the take any more. */
const LEFTOVER = /^\.(take|rec)-([0-9a-f-]+)\.(part\.m4a|lock)$/i

function idIn(pattern: RegExp, name: string) {
  const [, kind, own] = pattern.exec(name) ?? []
  return kind && own ? `${kind.toLowerCase()}:${own}` : null
}

/** The id that a finished recording carries in its name, or with `partial` one still being recorded. */
export const sourceIdFromTakeFile = (name: string, partial = false) =>
  idIn(partial ? PARTIAL_WAV : FINISHED, name)

export const sourceIdFromLeftover = (name: string) => idIn(LEFTOVER, name)

const SIDECAR = /^(take|rec|note)-([0-9a-f-]+)\.meta\.json$/i

export const sourceIdFromSidecar = (name: string) => idIn(SIDECAR, name)

/** Words without audio are their sidecar alone. */
export function sourceIdFromNoteSidecar(name: string) {
  const sourceId = sourceIdFromSidecar(name)
  return sourceId && isWordsOnlyId(sourceId) ? sourceId : null
}
