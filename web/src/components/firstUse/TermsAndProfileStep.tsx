/*
 * Asks for the user's profile and their agreement to the terms, and decides when setup may go on.
 * What is typed lives in a draft over the stored profile and is saved when a field is left or Next
 * is pressed; the tick box saves by itself. Both feed the gate that the frame around the step
 * reads.
 */
import { useEffect, useState } from 'react'
import { type ProfileDraft, profileFromDraft, type UserProfile } from '#shared/profile.ts'
import { hasProfileErrors, nameStepDraft, nameStepReady, profileErrors } from '../../data/profileForm.ts'
import { PRIVACY_URL, TERMS_ACCEPTANCE, TERMS_URL, termsAccepted } from '../../data/terms.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { EditablePage } from './EditablePage.tsx'
import { ProfileFields } from './ProfileFields.tsx'
import { CALM_LOOK, renderPageLines } from './renderSetupPage.tsx'
import type { SetupStepData } from './setupStepData.ts'
import { TickBox } from './TickBox.tsx'
import { useSavedSwitch } from './useSavedSwitch.ts'
import { useStepSaves } from './useStepSaves.ts'

/**
 * Takes the address first and the words later, because the words come from the editable page.
 */
const linkTo = (address: string) => (words: string) => (
  <a href={address} target="_blank" rel="noreferrer" className="text-accent underline">
    {words}
  </a>
)
/**
 * The links carry no names, so their place in the list is all that tells them apart: terms first,
 * then privacy.
 */
const TERMS_LINKS = [linkTo(TERMS_URL), linkTo(PRIVACY_URL)]

/** The user says who they are and agrees to the terms. Both are saved as they go, and both stay on this Mac. */
export function TermsAndProfileStep({ data }: { data: SetupStepData }) {
  const stored = data.settings?.stored
  // Holds the last profile that could be read. The line below sets it while rendering, which React
  // allows for a component's own state; the comparison ends that after one more render.
  const [profile, setProfile] = useState(stored?.profile ?? null)
  // Settings that can't be read just now take nothing away.
  if (stored?.profile && stored.profile !== profile) setProfile(stored.profile)
  // Null until something is changed. From then on it wins over the stored profile, so a later read
  // can't overwrite what was typed.
  const [typed, setTyped] = useState<ProfileDraft | null>(null)
  const draft = typed ?? nameStepDraft(profile)
  const errors = profileErrors(draft, { nameRequired: false })

  const hasSaved = useStepSaves(data, (next: UserProfile) => ({ profile: next }), JSON.stringify, profile)
  // A caller that has just changed the draft can hand it over, as the one from the last render
  // would be out of date. False means that nothing was saved, and Next then stays on the step.
  const saveProfile = useStableCallback(async (given: ProfileDraft = draft) => {
    const next = profileFromDraft(given)
    if (!next || hasProfileErrors(profileErrors(given, { nameRequired: false }))) return false
    return hasSaved(next)
  })
  // Ticking stores the acceptance as a whole, and unticking stores null.
  const agreement = useSavedSwitch(data, termsAccepted(stored?.termsAcceptance), (agrees) => ({
    termsAcceptance: agrees ? TERMS_ACCEPTANCE : null,
  }))

  const setStepGate = useStableCallback(data.setStepGate)
  const ready = agreement.isOn && nameStepReady(draft)
  // The arrow calls saveProfile without an argument, so Next saves the current draft.
  useEffect(() => setStepGate({ ready, beforeNext: () => saveProfile() }), [ready, saveProfile, setStepGate])
  // An effect of its own, so that null is set when the step goes and not between two gates.
  useEffect(() => () => setStepGate(null), [setStepGate])

  return (
    <EditablePage
      section="name"
      look={CALM_LOOK}
      controls={{
        profile: () => (
          <ProfileFields draft={draft} errors={errors} onChange={setTyped} onBlur={saveProfile} setup />
        ),
        terms: (lines, isFirst) => (
          <div className={isFirst ? '' : 'mt-5'}>
            <TickBox box={agreement}>{renderPageLines(lines, CALM_LOOK.bold, TERMS_LINKS)}</TickBox>
          </div>
        ),
      }}
    />
  )
}
