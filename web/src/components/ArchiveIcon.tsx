/** Every control that archives or restores shows these two. */
export { Archive as ArchiveIcon, ArchiveRestore as RestoreIcon } from 'lucide-react'
