/*
 * Draws the app's logo and name in one of two shapes, chosen by the library's view mode: a plain
 * button that dispatches SET_VIEW_MODE, or a Radix dropdown. The dropdown's rows come from
 * useAppMenu, which runs on each render, so labels and disabled rows follow the library's state. A
 * chosen row's action is handed to useMenuChoice instead of being called straight from onSelect.
 */
import { DropdownMenu } from 'radix-ui'
import { Fragment, useRef } from 'react'
import { useAppName } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { AppLogo } from '../controls/AppLogo.tsx'
import { useMenuChoice } from '../controls/useMenuChoice.ts'
import { useAppMenu } from './useAppMenu.ts'

const BRAND =
  '-ml-1 flex h-7 items-center gap-2 rounded-control px-1 font-semibold hover:bg-raised active:bg-line'

/** The app's menu, behind its logo. In Settings the logo leads back instead. */
export function BrandMenu({ helpId }: { helpId: string }) {
  const { state, dispatch } = useLibrary()
  const appName = useAppName()
  const items = useAppMenu()
  const button = useRef<HTMLButtonElement>(null)
  // Both results belong to one menu: choose takes the row's action, onCloseAutoFocus goes to the
  // content that closes. The ref is read only when the callback runs, and in Settings, where no
  // trigger is mounted, it does nothing.
  const { choose, onCloseAutoFocus } = useMenuChoice(() => button.current?.focus())
  // Stays below the hooks, since React needs the same ones called in both modes.
  if (state.viewMode === 'settings') {
    return (
      <button
        type="button"
        aria-label={`Back to ${appName}`}
        title={`Back to ${appName}`}
        data-help={helpId}
        className={BRAND}
        onClick={() => dispatch({ type: 'SET_VIEW_MODE', mode: 'studio' })}
      >
        <AppLogo className="size-5" />
        {appName}
      </button>
    )
  }
  return (
    <DropdownMenu.Root>
      <DropdownMenu.Trigger ref={button} aria-label={`${appName} menu`} data-help={helpId} className={BRAND}>
        <AppLogo className="size-5" />
        {appName}
      </DropdownMenu.Trigger>
      <DropdownMenu.Portal>
        <DropdownMenu.Content
          className="menu"
          align="start"
          sideOffset={4}
          onCloseAutoFocus={onCloseAutoFocus}
        >
          {items.map(({ label, shortcut, disabled = false, separatorBefore, select }) => (
            <Fragment key={label}>
              {separatorBefore && <DropdownMenu.Separator className="menu-line" />}
              <DropdownMenu.Item className="menu-item" disabled={disabled} onSelect={() => choose(select)}>
                {label}
                {shortcut && (
                  <span aria-hidden className="ml-auto pl-6 text-faint">
                    {shortcut}
                  </span>
                )}
              </DropdownMenu.Item>
            </Fragment>
          ))}
        </DropdownMenu.Content>
      </DropdownMenu.Portal>
    </DropdownMenu.Root>
  )
}
