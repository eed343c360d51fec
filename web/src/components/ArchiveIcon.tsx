/** Every control that archives or restores shows these two. */
export { Archive as ArchiveIcon, ArchiveRestore as RestoreIcon } from 'lucide-react'

/** The notebook draws an icon of this class in black on white, in both themes. */
export const ARCHIVE_ICON_CLASS = 'nb-archive-icon'
