/** What the question before archiving says. */
export const archiveBody = (count: number) =>
  count === 1
    ? 'Archive this recording? You can restore it anytime from Settings › Archive.'
    : `Archive these ${count} recordings? You can restore them anytime from Settings › Archive.`
