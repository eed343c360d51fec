import { readStored, writeStored } from '../../lib/storage.ts'

/** The width of the library column in pixels. At its narrowest the chips still stand in one line. */
export const ARCHIVE_WIDTH_MIN = 476
export const ARCHIVE_WIDTH_MAX = 560
const ARCHIVE_WIDTH_STEP = 8

const ARCHIVE_WIDTH_KEY = 'pellucrane.archiveWidth'

/** The column's inner margins and its border, beside the row of chips. */
const CHIP_ROW_SLACK = 25

export const clampArchiveWidth = (width: number) =>
  Number.isFinite(width)
    ? Math.min(Math.max(Math.round(width), ARCHIVE_WIDTH_MIN), ARCHIVE_WIDTH_MAX)
    : ARCHIVE_WIDTH_MIN

export const parseArchiveWidth = (stored: string | null) =>
  stored?.trim() ? clampArchiveWidth(Number(stored)) : ARCHIVE_WIDTH_MIN

export const readArchiveWidth = () => parseArchiveWidth(readStored(ARCHIVE_WIDTH_KEY))

export const storeArchiveWidth = (width: number) =>
  writeStored(ARCHIVE_WIDTH_KEY, String(clampArchiveWidth(width)))

export const dragArchiveWidth = (startWidth: number, startX: number, x: number) =>
  clampArchiveWidth(startWidth + x - startX)

/** Null for a key that doesn't move the separator. */
export function archiveWidthForKey(width: number, key: string) {
  switch (key) {
    case 'ArrowLeft':
      return clampArchiveWidth(width - ARCHIVE_WIDTH_STEP)
    case 'ArrowRight':
      return clampArchiveWidth(width + ARCHIVE_WIDTH_STEP)
    case 'Home':
      return ARCHIVE_WIDTH_MIN
    case 'End':
      return ARCHIVE_WIDTH_MAX
    default:
      return null
  }
}

/** The narrowest column that keeps a row of chips of this width in one line. */
export const filterRowColumnWidth = (measured: number) =>
  Number.isFinite(measured) && measured > 0
    ? Math.max(ARCHIVE_WIDTH_MIN, Math.ceil(measured + CHIP_ROW_SLACK))
    : ARCHIVE_WIDTH_MIN
