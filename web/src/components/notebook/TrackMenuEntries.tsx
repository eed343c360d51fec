import type { ContextMenu, DropdownMenu } from 'radix-ui'
import { Fragment, useRef } from 'react'
import type { UiRecording } from '../../data/types.ts'
import { useLibrary } from '../../state/library.tsx'
import type { MenuCommand } from '../../state/trackCommands.ts'

/** What is chosen in a menu is done once the focus is back, so that a question about it can leave it there again. */
export function useMenuChoice(returnFocus: () => void) {
  const chosen = useRef<(() => void) | null>(null)
  return {
    choose(deed: () => void) {
      chosen.current = deed
    },
    onCloseAutoFocus(event: Event) {
      event.preventDefault()
      returnFocus()
      chosen.current?.()
      chosen.current = null
    },
  }
}

interface TrackMenuEntriesProps {
  /** The menu they stand in. */
  kit: Pick<typeof ContextMenu | typeof DropdownMenu, 'Item' | 'Separator'>
  /** `trackMenuItems` */
  groups: readonly (readonly MenuCommand[])[]
  recording: UiRecording
  /** What they're done to. */
  ids: readonly string[]
  choose: (deed: () => void) => void
}

/** What can be done to a track, the same in each of its menus. */
export function TrackMenuEntries({ kit: Kit, groups, recording, ids, choose }: TrackMenuEntriesProps) {
  const library = useLibrary()
  return groups.map((commands, at) => (
    <Fragment key={commands[0]?.label}>
      {at > 0 && <Kit.Separator className="menu-line" />}
      {commands.map(({ label, Icon, destructive, isDisabled, run }) => (
        <Kit.Item
          key={label}
          className={destructive ? 'menu-item destructive' : 'menu-item'}
          disabled={isDisabled?.(recording) ?? false}
          onSelect={() => choose(() => run(library, ids))}
        >
          <Icon aria-hidden className="size-3.5" /> {label}
        </Kit.Item>
      ))}
    </Fragment>
  ))
}
