/** The sound files that the app takes in from a folder or from the phone, in the order in which they're told. */
export const IMPORT_AUDIO_EXTENSIONS: readonly string[] = [
  '.m4a',
  '.mp4',
  '.aac',
  '.mp3',
  '.wav',
  '.amr',
  '.ogg',
  '.opus',
  '.flac',
]
