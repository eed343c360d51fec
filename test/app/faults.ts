import axe from 'axe-core'
import type { Page } from 'playwright'

const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa']

/** What on this part of the screen would shut somebody out, in both themes. */
export async function faults(page: Page, part = 'html') {
  // A colour that is still on its way to another has the contrast of neither.
  await page.emulateMedia({ reducedMotion: 'reduce' })
  if (!(await page.evaluate('Boolean(globalThis.axe)'))) await page.evaluate(axe.source)
  return page.evaluate<string[]>(`(async () => {
    const options = { resultTypes: ['violations'], selectors: false, preload: false }
    const find = async (runOnly) => {
      const { violations } = await axe.run(${JSON.stringify(part)}, { ...options, runOnly })
      return violations
        .filter(({ impact }) => impact === 'serious' || impact === 'critical')
        .flatMap(({ id, nodes }) => nodes.map(({ html }) => id + ': ' + html))
    }
    const found = await find(${JSON.stringify(RULES)})
    const turn = () => document.documentElement.classList.toggle('dark')
    turn()
    // Nothing else hangs on the theme.
    found.push(...(await find(['color-contrast'])))
    turn()
    return found
  })()`)
}
