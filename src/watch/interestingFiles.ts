import { IMPORT_AUDIO_EXTENSIONS } from '../shared/audioExtensions.ts'

const ENDINGS = ['.m4a', '.qta', '.db', '.db-wal', ...IMPORT_AUDIO_EXTENSIONS]

/**
 * Files whose change may mean a new recording. `db-shm` isn't one: whoever reads the database of Voice Memos touches it,
 * so each pass would bring about the next.
 */
export const INTERESTING_EXT = new RegExp(`(?:${ENDINGS.join('|').replaceAll('.', '\\.')})$`, 'i')
