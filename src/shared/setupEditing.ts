/** Every word of setup, by section and key; a copy that a tester edited looks the same. */
export interface SetupWords {
  sections: Record<string, Record<string, string>>
}

export interface EditableSetupWords {
  words: SetupWords
  /** The sections in which a text can be edited. */
  editable: readonly string[]
}

/** What a tester typed into one text and hasn't saved. */
export interface SetupDraft {
  draft: string | null
  /** Taken back by Cancel, which may have been a slip. */
  setAside: string | null
}
