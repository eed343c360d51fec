import { parseWelcomePage } from '#shared/setupPage.ts'
import { renderSetupPage, type SetupPageOptions } from './renderSetupPage.tsx'
import { useSetupText } from './setupWordsInForce.ts'

interface EditablePageProps extends SetupPageOptions {
  section: 'welcome' | 'models' | 'voiceMemos' | 'notes' | 'name' | 'ready'
}

/** The page of a step, drawn from the words in force. */
export function EditablePage({ section, ...page }: EditablePageProps) {
  const text = useSetupText()
  return renderSetupPage(parseWelcomePage(text(section, 'page')).blocks, page)
}
