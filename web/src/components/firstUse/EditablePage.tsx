import { createContext, type MouseEvent, type ReactNode, useContext } from 'react'
import { parseWelcomePage } from '#shared/setupPage.ts'
import { mergeClassNames } from '../../lib/classNames.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import { useWordsEditor } from '../testers/useWordsEditor.tsx'
import { type PageControl, renderSetupPage, type SetupPageOptions } from './renderSetupPage.tsx'

/** Where setup is only looked at, its controls are drawn and do nothing. */
export const ControlsInert = createContext(false)

/** What has a use of its own for a click. */
const CONTROL = 'a, button, [role="status"], [data-page-control]'

interface EditablePageProps extends SetupPageOptions {
  section: 'welcome' | 'models' | 'voiceMemos' | 'notes' | 'name' | 'ready'
  /** Shows in place of the page. */
  children?: ReactNode
}

/** The page of a step, drawn from the words in force. A tester edits them where they stand. */
export function EditablePage({ section, children, controls, ...options }: EditablePageProps) {
  const text = useSetupText()
  const inert = useContext(ControlsInert)
  const { open, opener, editor, cancelled } = useWordsEditor(section, 'page')

  const frame = (control: PageControl): PageControl => {
    return (lines, isFirst) => (
      <div data-page-control>
        <div inert={inert}>{control(lines, isFirst)}</div>
      </div>
    )
  }
  const framed = Object.fromEntries(Object.entries(controls).map(([name, control]) => [name, frame(control)]))
  const openByClick = ({ target, currentTarget }: MouseEvent) => {
    const selection = getSelection()
    // Words that were selected, to be copied say, stay so.
    const isSelecting = selection?.isCollapsed === false && currentTarget.contains(selection.anchorNode)
    if (target instanceof Element && !target.closest(CONTROL) && !isSelecting) open?.()
  }

  return (
    <>
      {editor}
      {/* It stays while its words are edited: a control may hold the user's choice. */}
      <div hidden={editor !== null}>
        {cancelled}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: the button under it does the same */}
        <div
          title={open ? 'Click the words to edit the page' : undefined}
          className={mergeClassNames(
            open && 'rounded-control outline-offset-8 outline-faint hover:outline-1 hover:outline-dashed',
          )}
          onClick={openByClick}
        >
          {children ? (
            <div inert={inert}>{children}</div>
          ) : (
            renderSetupPage(parseWelcomePage(text(section, 'page')).blocks, { ...options, controls: framed })
          )}
        </div>
        {open && (
          <button ref={opener} type="button" className="nb-btn size-sm mt-6 -ml-2" onClick={open}>
            Edit this page’s words
          </button>
        )}
      </div>
    </>
  )
}
