/*
 * Draws the commands of a track menu, group by group with a line between, for a context menu and a
 * dropdown menu alike, as the menu's own parts come in as kit. TrackMenuEntries finds the
 * recordings behind the ids and gives each command to CommandEntry or ShareEntry, told apart by
 * whether it has a share property. Neither runs its deed directly: both pass it to choose.
 */
import { ChevronRight } from 'lucide-react'
import type { ContextMenu, DropdownMenu } from 'radix-ui'
import { Fragment } from 'react'
import type { UiRecording } from '../../data/types.ts'
import { useLibrary } from '../../state/library.tsx'
import type { MenuCommand, TellError } from '../../state/trackCommands.ts'
import { useNotesNews } from '../notes/sendToNotesCommand.ts'
import type { ShareCommand } from '../sharing/shareCommands.ts'
import type { ShareTarget } from '../sharing/shareTarget.ts'

interface TrackMenuEntriesProps {
  /** The menu they stand in. */
  kit: Pick<
    typeof ContextMenu | typeof DropdownMenu,
    'Item' | 'Separator' | 'Sub' | 'SubTrigger' | 'SubContent' | 'Portal'
  >
  /** `trackMenuItems` */
  groups: readonly (readonly (MenuCommand | ShareCommand)[])[]
  /**
   * The label and the disabled state are asked of this one, while the command itself runs on all
   * the ids.
   */
  recording: UiRecording
  /** What they're done to. */
  ids: readonly string[]
  /** What is handed on; null when nothing can be. */
  target: ShareTarget | null
  /**
   * Gets the deed as a function, so that the menu's owner decides when it runs.
   */
  choose: (deed: () => void) => void
  tell?: TellError
}

/** What can be done to a track, the same in each of its menus. */
export function TrackMenuEntries({ groups, ...props }: TrackMenuEntriesProps) {
  const { recordings } = useLibrary().state
  // An open menu tells when a note is written.
  useNotesNews()
  const chosen = new Set(props.ids)
  // These follow the library's order, not that of the ids, and an id the library doesn't have
  // drops out: ids b and x in a library of a and b give only b.
  const entry = { ...props, tracks: recordings.filter(({ id }) => chosen.has(id)) }
  const { Separator } = entry.kit
  return groups.map((commands, at) => (
    <Fragment key={commands[0]?.label}>
      {at > 0 && <Separator className="menu-line" />}
      {commands.map((command) =>
        'share' in command ? (
          <ShareEntry key={command.label} command={command} {...entry} />
        ) : (
          <CommandEntry key={command.label} command={command} {...entry} />
        ),
      )}
    </Fragment>
  ))
}

type EntryProps<Command> = Omit<TrackMenuEntriesProps, 'groups'> & {
  command: Command
  /** Those of the ids. */
  tracks: readonly UiRecording[]
}

function CommandEntry({ command, kit: Kit, recording, ids, tracks, choose, tell }: EntryProps<MenuCommand>) {
  const library = useLibrary()
  // A command without isDisabled is always enabled, and one without labelNow keeps its fixed
  // label.
  const { label, labelNow, Icon, destructive, isDisabled, run } = command
  return (
    <Kit.Item
      className={destructive ? 'menu-item destructive' : 'menu-item'}
      disabled={isDisabled?.(recording, tracks) ?? false}
      onSelect={() => choose(() => run(library, ids, undefined, tell))}
    >
      <Icon aria-hidden className="size-3.5" /> {labelNow?.(recording) ?? label}
    </Kit.Item>
  )
}

function ShareEntry({ command, kit: Kit, target, choose, tell }: EntryProps<ShareCommand>) {
  const { label, Icon, share, isBusy } = command
  // Without a target the entry still shows, but can't be chosen.
  const isDisabled = target === null || isBusy?.() === true
  const icon = <Icon aria-hidden className="size-3.5" />
  // A function is the one way to share and makes a plain item; otherwise share is a list of ways,
  // which opens as a submenu.
  if (typeof share === 'function') {
    return (
      <Kit.Item
        className="menu-item"
        disabled={isDisabled}
        onSelect={() => choose(() => target && share(target, tell))}
      >
        {icon} {label}
      </Kit.Item>
    )
  }
  return (
    <Kit.Sub>
      <Kit.SubTrigger className="menu-item" disabled={isDisabled}>
        {icon} {label} <ChevronRight aria-hidden className="ml-auto size-3.5" />
      </Kit.SubTrigger>
      <Kit.Portal>
        <Kit.SubContent className="menu" sideOffset={2} alignOffset={-4}>
          {share.map((way) => (
            <Kit.Item
              key={way.label}
              className="menu-item"
              onSelect={() => choose(() => target && way.share(target, tell))}
            >
              {way.label}
            </Kit.Item>
          ))}
        </Kit.SubContent>
      </Kit.Portal>
    </Kit.Sub>
  )
}
