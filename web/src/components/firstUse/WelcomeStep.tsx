import { EditablePage } from './EditablePage.tsx'
import { CALM_LOOK } from './renderSetupPage.tsx'

const LOOK = { ...CALM_LOOK, heading: 'font-semibold' }

/** What setup will ask for, and what the app promises. */
export const WelcomeStep = () => <EditablePage section="welcome" controls={{}} look={LOOK} />
