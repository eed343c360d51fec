/** The ways a page may have to copy a text. */
export interface CopyMeans {
  clipboard?: Pick<Clipboard, 'writeText'> | undefined
  execCopy?: (text: string) => boolean
}

/** Whether the text was copied. The clipboard refuses while the window isn't focused; the old copy command may not. */
export async function copyText(text: string, { clipboard, execCopy }: CopyMeans) {
  try {
    await clipboard?.writeText(text)
    if (clipboard) return true
  } catch {
    // The copy command is still left.
  }
  try {
    return execCopy?.(text) ?? false
  } catch {
    return false
  }
}
