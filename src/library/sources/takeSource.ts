/*
 * Turns the files of a takes folder into voice memo records, from audio files with optional
 * sidecars and from note sidecars that have no audio. Both lists are read from disk at each call
 * and joined, audio first. Before that, takes made on the same note are compared, so that one of
 * them at most keeps its tie to it. Resolving audio works from a single record and looks at the
 * disk again, since a WAV file may have given way to its encoded form after the listing.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { WAV_HEADER_BYTES, wavSeconds } from '../../audio/floatWav.ts'
import { namesIn } from '../../filesystem/namesIn.ts'
import { WORKBENCH_TAKES_DIR } from '../../filesystem/paths.ts'
import { isNewRecordingId, isTakeId } from '../../shared/sourceIds.ts'
import { takeName } from '../../shared/takes.ts'
import { sourceIdFromNoteSidecar, takeAudioFileName, takeSidecarName } from '../../takes/fileNames.ts'
import { takeFilesIn } from '../../takes/folder.ts'
import { readTakeSidecar, type TakeSidecar } from '../../takes/sidecar.ts'
import { folderInspection, type VoiceMemoRecord, type VoiceMemoSource } from '../../voice-memos/types.ts'
import { firstExisting, ownAudioRecord } from './ownAudio.ts'

export const TAKE_DEVICE_ID = 'takes'

const UNTITLED_RECORDING = 'New Recording'

/** A take gets its name when it joins its family; until then it's told by what is known. */
function titleOf(sourceId: string, sidecar: TakeSidecar | null) {
  // An empty title counts as none and falls through to the next choice.
  if (sidecar?.title) return sidecar.title
  if (isNewRecordingId(sourceId)) return UNTITLED_RECORDING
  // A sidecar with takeNumber 3 and no title gives "Take 3"; a missing number, or 0, gives "New
  // take".
  return sidecar?.takeNumber ? takeName(null, sidecar.takeNumber) : 'New take'
}

/**
 * Whoever records again on a typed track, as after the window was loaded anew, has made two recordings on it. What is written
 * on the track belongs to the latest alone, or an edit of one would be stored with the other.
 */
function onTracksOfTheirOwn(records: readonly VoiceMemoRecord[]) {
  // Keyed by the note a take was made on. Takes without a note share the null key, which does no
  // harm because null is tested before the lookup below.
  const latest = new Map<unknown, VoiceMemoRecord>()
  for (const record of records) {
    const { madeOn } = record.rawMetadata
    // Dates are compared as text, which follows time as long as they are written in one ISO form.
    // With takes of 10:00 and 10:05 on one note, the second replaces the first or stays, whichever
    // is met first. On equal dates the one met first stays, and one without a date never gets in.
    if ((latest.get(madeOn)?.recordedAt ?? '') < (record.recordedAt ?? '')) latest.set(madeOn, record)
  }
  return records.map((record) => {
    const { rawMetadata } = record
    const isLatest = rawMetadata.madeOn === null || latest.get(rawMetadata.madeOn) === record
    // An earlier take is copied with madeOn set to null, so the record passed in stays unchanged.
    return isLatest ? record : { ...record, rawMetadata: { ...rawMetadata, madeOn: null } }
  })
}

/** What was recorded in the app, and the words typed in it that have no recording yet. */
export class TakeSource implements VoiceMemoSource {
  readonly folder: string

  constructor(folder = WORKBENCH_TAKES_DIR) {
    this.folder = folder
  }

  files() {
    return takeFilesIn(this.folder) ?? new Map<string, string>()
  }

  /** The ids of the words-only tracks. */
  notes() {
    // Names that give no note id drop out, as flatMap flattens the empty array away.
    return (namesIn(this.folder) ?? []).flatMap((name) => sourceIdFromNoteSidecar(name) ?? [])
  }

  async inspect() {
    if (!existsSync(this.folder)) {
      const notes = [`No takes recorded yet (${this.folder})`]
      return folderInspection(this.folder, { ok: false, backupPath: null, voiceMemoRecordCount: null, notes })
    }
    // Counts audio takes alone; words-only notes are not part of this figure.
    const count = this.files().size
    const notes = [`Takes at ${this.folder}`, `${count} take(s).`]
    return folderInspection(this.folder, { ok: true, voiceMemoRecordCount: count, notes })
  }

  async listRecordings({ limit }: { limit?: number } = {}) {
    // The cut comes last, so a small limit cannot change which take counts as the latest on its
    // note. Notes stand behind the audio and are the first to fall away.
    return [...onTracksOfTheirOwn(this.listAudio()), ...this.listNotes()].slice(0, limit)
  }

  listAudio() {
    // Sorted by descending id. Ids are the keys of a Map and so never equal, which is why the
    // comparison needs no case for 0.
    return [...this.files()]
      .sort(([a], [b]) => (a < b ? 1 : -1))
      .flatMap(([sourceId, name]) => {
        const sidecar = readTakeSidecar(this.folder, sourceId)
        const record = ownAudioRecord(this.folder, name, {
          sourceId,
          deviceId: TAKE_DEVICE_ID,
          title: titleOf(sourceId, sidecar),
          recordedAt: sidecar?.recordedAt ?? null,
          durationSeconds: sidecar?.durationSeconds ?? null,
          rawMetadata: {
            take: true,
            takesFolder: this.folder,
            inputName: sidecar?.inputName ?? null,
            sampleRate: sidecar?.sampleRate ?? null,
            channels: sidecar?.channels ?? null,
            madeOn: sidecar?.fromNote ?? null,
          },
        })
        if (!record) return []
        // On a full disk its length couldn't be noted.
        const isUnmeasured = sidecar !== null && record.durationSeconds === null && name.endsWith('.wav')
        // Encoded files, takes without a sidecar and those with a known length go out as they are.
        // What remains is a WAV file whose length can be worked out from its size and the format
        // in its sidecar.
        if (!isUnmeasured) return record
        // A file shorter than its header, or of unknown size, would give a negative number; it
        // counts as 0 bytes of sound.
        const dataBytes = Math.max(0, (record.fileSizeBytes ?? 0) - WAV_HEADER_BYTES)
        return { ...record, durationSeconds: wavSeconds(sidecar, dataBytes) }
      })
  }

  listNotes() {
    // These records carry no audio path, a length of 0 and the sidecar's own name as their
    // relative path. A note whose sidecar cannot be had as a value is left out.
    return this.notes().flatMap((sourceId): VoiceMemoRecord[] => {
      const sidecar = readTakeSidecar(this.folder, sourceId)
      if (!sidecar) return []
      return [
        {
          sourceId,
          deviceId: TAKE_DEVICE_ID,
          title: sidecar.title ?? UNTITLED_RECORDING,
          recordedAt: sidecar.recordedAt,
          durationSeconds: 0,
          originalRelativePath: takeSidecarName(sourceId),
          resolvedBackupPath: null,
          fileSizeBytes: 0,
          deleted: false,
          rawMetadata: { take: true, takesFolder: this.folder, wordsOnly: true },
        },
      ]
    })
  }

  async resolveAudio({ sourceId, resolvedBackupPath }: VoiceMemoRecord) {
    // The encoded file is tried before the WAV file, so a take listed as WAV and encoded since is
    // still found. The id of a note gives no names, and its record has no path either, so nothing
    // is left to try.
    const named =
      isTakeId(sourceId) || isNewRecordingId(sourceId)
        ? ['.m4a', '.wav'].map((ending) => join(this.folder, takeAudioFileName(sourceId, ending)))
        : []
    return firstExisting([resolvedBackupPath, ...named])
  }
}
