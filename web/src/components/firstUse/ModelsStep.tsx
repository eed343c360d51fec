/*
 * Fills the three places for controls on the models page: the model cards, the box for problem
 * reports and the box for usage data. The downloads belong to the wizard and go on after this step
 * is left, so the user can answer and move on meanwhile. Both boxes share one value from
 * useUnseen.
 */
import { useUnseen } from '../../lib/useUnseen.ts'
import { modelsUnderWay } from '../../state/firstUse.ts'
import { useSetupText } from '../../state/setupWordsInForce.ts'
import { CONSENT_HEADING_ID, ProblemReportsBox, UsageDataBox } from './ConsentBoxes.tsx'
import { EditablePage } from './EditablePage.tsx'
import { ModelCards, type ModelCardsProps } from './ModelCards.tsx'
import { CALM_LOOK, renderPageLines } from './renderSetupPage.tsx'

const LOOK = {
  ...CALM_LOOK,
  heading: 'mt-8 border-t border-line pt-6 font-semibold short:mt-3 short:pt-3',
  headingId: CONSENT_HEADING_ID,
  underHeading: 'text-soft',
  afterControl: 'text-small text-soft',
}

/** The models are fetched while the user says what may be reported. */
export function ModelsStep({ data, downloads, ready }: ModelCardsProps) {
  const text = useSetupText()
  const sight = useUnseen()
  // The same reduction from percent to yes or no that the wizard makes for Next. The background
  // note needs a model still missing, for example whisper ready and title at 40 percent.
  const isOnItsWay = { whisper: downloads.whisper.percent !== null, title: downloads.title.percent !== null }
  return (
    <EditablePage
      section="models"
      look={LOOK}
      controls={{
        models: () => (
          <div className="mt-5">
            <ModelCards data={data} downloads={downloads} ready={ready} removable />
            {modelsUnderWay(ready, isOnItsWay) && !(ready.whisper && ready.title) && (
              <p role="status" className="mt-2 text-small text-soft">
                {text('models', 'background')}
              </p>
            )}
          </div>
        ),
        reports: () => (
          <div className="mt-3">
            <ProblemReportsBox data={data} sight={sight} />
          </div>
        ),
        // Takes the page's lines for this control and draws them inside the box, as its content.
        usage: (lines) => (
          <UsageDataBox data={data} sight={sight}>
            {renderPageLines(lines, CALM_LOOK.bold)}
          </UsageDataBox>
        ),
      }}
    />
  )
}
