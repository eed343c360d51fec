import { Menu, type MenuItemConstructorOptions } from 'electron'
import type { MenuBar, MenuItem } from './shellHost.ts'

function nativeItem(item: MenuItem): MenuItemConstructorOptions {
  if (item.kind === 'separator') return { type: 'separator' }
  if (item.kind === 'quit') return { role: 'quit', label: item.label }
  const { id, label, shortcut, choose } = item
  return { id, label, click: choose, ...(shortcut && { accelerator: shortcut }) }
}

export const showMenuBar = ({ title, items }: MenuBar) =>
  Menu.setApplicationMenu(Menu.buildFromTemplate([{ label: title, submenu: items.map(nativeItem) }]))
