/** What a profile has once its setup is over. */
export interface FirstUseInputs {
  nameOk: boolean
  /** Voice Memos can be reached. */
  fdaOk: boolean
  whisperReady: boolean
  titleReady: boolean
}

/** Only for a profile that nobody knows more about: one in the middle of setup may have all of it. */
export const firstUseNeeded = ({ nameOk, fdaOk, whisperReady, titleReady }: FirstUseInputs) =>
  !(nameOk && fdaOk && whisperReady && titleReady)
