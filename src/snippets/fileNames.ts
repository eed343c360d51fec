import { fileStemForSourceId, isPlainSegment, isSnippetId, SNIPPET_PREFIX } from '../shared/sourceIds.ts'

export const snippetFileName = (sourceId: string) => `${fileStemForSourceId(sourceId)}.m4a`

/** Hidden from every listing, and ".m4a" stays last because the cutter picks its format by it. */
export const snippetPartialFileName = (sourceId: string) => `.${fileStemForSourceId(sourceId)}.part.m4a`

export const snippetLockName = (sourceId: string) => `.${fileStemForSourceId(sourceId)}.lock`

export const sidecarFileName = (sourceId: string) => `${fileStemForSourceId(sourceId)}.meta.json`

/** Ids also come from outside. Only a clip's own may name a file, and none in another folder. */
export const isIdOfSnippetFile = (sourceId: string) => isSnippetId(sourceId) && isPlainSegment(sourceId)

function idFrom(pattern: RegExp, name: string) {
  const own = pattern.exec(name)?.[1]
  return own === undefined ? null : `${SNIPPET_PREFIX}${own}`
}

/** A clip's file name is its identity. */
export const sourceIdFromSnippetFile = (name: string) => idFrom(/^snip-(.+)\.m4a$/s, name)

/** What is of no use once nobody works on the clip any more. */
export const sourceIdFromLeftover = (name: string) => idFrom(/^\.snip-(.+)\.(?:part\.m4a|lock)$/s, name)
