import type { HelpPublishState } from '#shared/helpEditing.ts'
import { shortDay } from '../../data/shortDay.ts'

const entryCount = (count: number) => `${count} ${count === 1 ? 'entry' : 'entries'}`

/** What everyone on this version reads now, and how far the edits are from what they began with. */
export function liveHelpLine({ version, changed, live }: HelpPublishState) {
  const publish = live?.history.find(({ n }) => n === live.current)
  const date = publish ? `, ${shortDay(publish.publishedAt)}` : ''
  const shown = live?.current == null ? 'the built-in help' : `publish ${live.current}${date}`
  const edits =
    changed === 0
      ? 'These edits match the built-in help.'
      : `${entryCount(changed)} differ from the built-in help.`
  return `Live on ${version}: ${shown}. ${edits}`
}

export const publishConfirmLine = (version: string, changed: number) =>
  `Publish ${entryCount(changed)} to everyone on ${version}? Every Mac on ${version} shows this help from its next launch, or within a day.`
