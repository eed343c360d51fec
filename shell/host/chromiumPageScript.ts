import type { KeyPress } from './shellHost.ts'

/** What the script below tells: one of the keys, by its place, or where the page is led. */
export type PageNews = { key: number } | { leaveTo: string }

export const TELL = 'tellShell'

/** Runs beside the page in a world of its own, where the page can neither see nor call it. */
export const pageScript = (title: string, keys: readonly KeyPress[]) => `{
  const tell = (news) => ${TELL}(JSON.stringify(news))
  const keys = ${JSON.stringify(keys)}
  addEventListener('DOMContentLoaded', () => { document.title = ${JSON.stringify(title)} })
  addEventListener('keydown', (event) => {
    const at = keys.findIndex((key) =>
      key.key.toLowerCase() === event.key.toLowerCase() &&
      key.command === event.metaKey && key.control === event.ctrlKey &&
      key.shift === event.shiftKey && key.option === event.altKey)
    if (at < 0) return
    if (keys[at].withheld) {
      event.preventDefault()
      event.stopImmediatePropagation()
    }
    tell({ key: at })
  }, true)
  navigation.addEventListener('navigate', (event) => {
    const to = event.destination.url
    if (event.downloadRequest !== null || new URL(to).origin === location.origin) return
    event.preventDefault()
    tell({ leaveTo: to })
  })
}`
