/*
 * Holds the two settings that are levels in dBFS: a slider for the speech gate and a number field
 * for the trim threshold. Both show the form's value and report numbers through `change`. The
 * slider can report directly, but the field also keeps its raw text for as long as the user types,
 * because a number passes through states on the way that aren't numbers.
 */
import { type ReactNode, useId, useState } from 'react'
import { Slider } from '../controls/Slider.tsx'
import { SettingsSection } from './SettingsSection.tsx'
import type { SettingsAccess } from './SettingTick.tsx'

/**
 * The id is there for aria-describedby: it lets a screen reader read the note together with the
 * control.
 */
const Note = ({ id, children }: { id?: string; children: ReactNode }) => (
  <p id={id} className="text-small text-soft">
    {children}
  </p>
)

/**
 * The level is shown as text beside the slider, from the same form value, so the two can't differ.
 */
export function SpeechGateSection({ form, change }: SettingsAccess) {
  const id = useId()
  return (
    <SettingsSection
      title="Speech gate"
      helpId="settings-advanced/speech-gate"
      about="Drop segments quieter than this (dBFS). Raise toward 0 to keep more quiet speech; lower to reject more bleed."
    >
      <div className="flex items-center gap-3">
        <Slider
          className="w-60"
          aria-label="Speech gate dBFS"
          aria-describedby={id}
          min={-60}
          max={-20}
          value={form.speechGateDbfs}
          onChange={({ target }) => change({ speechGateDbfs: target.valueAsNumber })}
        />
        {form.speechGateDbfs}
      </div>
      <Note id={id}>Default −45. Background radio sits near −50; deliberate speech near −25.</Note>
    </SettingsSection>
  )
}

/**
 * While `typed` is a string the field shows it; when it is null the field shows the form's number.
 * Without that text, the rounded value would be put back under the user's fingers at each key.
 */
export function TrimSection({ form, change }: SettingsAccess) {
  const id = useId()
  /** A number that is half typed is none yet. */
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <SettingsSection
      title="Intro / outro trim"
      helpId="settings-advanced/intro-outro-trim"
      about={
        <>
          Cut leading and trailing audio quieter than this threshold (dBFS) before transcription. Use one
          decimal — e.g. <span className="font-mono">−20.1</span>.
        </>
      }
    >
      <div className="flex items-center gap-2">
        <input
          type="number"
          className="field h-8 w-20 px-2"
          aria-label="Trim threshold dBFS"
          aria-describedby={id}
          min={-80}
          max={0}
          step={0.1}
          value={typed ?? form.trimThresholdDbfs}
          onChange={({ target }) => {
            // The text is kept even if it is no number yet, so that a lone minus sign or an
            // emptied field isn't replaced by the last level.
            setTyped(target.value)
            const dbfs = target.valueAsNumber
            // An empty or unfinished entry gives NaN, which is dropped, so the form keeps its last
            // good number. Others are rounded to one decimal: -20.14 becomes -201.4, then -201,
            // then -20.1. On blur the text is let go and the field shows that -20.1.
            if (Number.isFinite(dbfs)) change({ trimThresholdDbfs: Math.round(dbfs * 10) / 10 })
          }}
          onBlur={() => setTyped(null)}
        />
        dBFS
      </div>
      <Note id={id}>
        Default −40.0. Raise toward 0 to trim more aggressively; lower to keep quieter ramps and room tone.
      </Note>
    </SettingsSection>
  )
}
