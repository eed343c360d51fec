/** Whether a file couldn't be written because there's no room for it, be it on the disk or for this user. */
export const isDiskFull = (error: unknown) =>
  error instanceof Error && 'code' in error && (error.code === 'ENOSPC' || error.code === 'EDQUOT')
