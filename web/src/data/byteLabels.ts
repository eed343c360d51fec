import { formatBytes } from '#shared/formatBytes.ts'

const MB = 1024 ** 2
const GB = 1024 ** 3

/** How large a library is. */
export function formatSize(bytes: number) {
  const gigabytes = bytes / GB
  if (gigabytes >= 10) return `${Math.round(gigabytes)} GB`
  if (gigabytes >= 0.1) return `${gigabytes.toFixed(1)} GB`
  return `${Math.max(1, Math.round(bytes / MB))} MB`
}

/** How large a snapshot is. */
export const compactSizeLabel = (bytes: number) =>
  bytes < MB ? `${Math.max(1, Math.round(bytes / 1024))} KB` : formatBytes(bytes)

/** How much room a model takes on the disk. */
export const formatModelBytes = (bytes: number) =>
  bytes >= GB ? `${(bytes / GB).toFixed(1)} GB` : modelSizeLabel(bytes)

/** How large a model is: the figure that its download counts up to. */
export const modelSizeLabel = (bytes: number) => `${Math.round(bytes / MB)} MB`
