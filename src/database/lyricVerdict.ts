import type { LyricModelVerdict, LyricOverride, LyricVerdict } from '../shared/appleNote.ts'

export interface LyricVerdicts {
  /** The detector's. */
  lyricVerdict: LyricVerdict | null
  lyricModelVerdict: LyricModelVerdict | null
  /** The user's. */
  lyricOverride: LyricOverride | null
}

/** The verdict that counts: the user's, else the model's where the detector said "maybe", else the detector's. */
export function effectiveLyricVerdict(note: LyricVerdicts): LyricVerdict | null {
  if (note.lyricOverride) return note.lyricOverride
  if (note.lyricVerdict !== 'maybe' || !note.lyricModelVerdict) return note.lyricVerdict
  return note.lyricModelVerdict === 'not' ? 'not' : 'lyrics'
}

/** The rule of `effectiveLyricVerdict` for a query. */
export const EFFECTIVE_LYRIC_VERDICT_SQL = `COALESCE(
  lyric_override,
  CASE WHEN lyric_verdict = 'maybe' AND lyric_model_verdict IS NOT NULL
    THEN CASE lyric_model_verdict WHEN 'not' THEN 'not' ELSE 'lyrics' END
    ELSE lyric_verdict END
)`
