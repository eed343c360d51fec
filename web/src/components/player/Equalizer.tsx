/*
 * Shows the curve, the two pass filters, a fader for each band, the output meter and the master
 * gain. It keeps no settings itself: useLiveEffects supplies them, and the faders and the curve
 * choice write back through changeEffects. The name of the curve isn't stored either but found by
 * comparing the gains with the presets, so moving one band can turn it into “Custom”.
 */
import { clsx } from 'clsx'
import { useRef, useState } from 'react'
import { formatFrequency } from '../../data/effects/effectLabels.ts'
import { EQ_CURVE_PRESETS, eqPresetGains, matchEqPreset } from '../../data/effects/effectPresets.ts'
import { EFFECT_RANGES } from '../../data/effects/effectSettings.ts'
import { BAND_GAIN, EQ_FREQUENCIES } from '../../data/effects/eqBands.ts'
import { QUIETEST_DB } from '../../data/effects/levels.ts'
import { buildAudioGraph } from './audioGraph.ts'
import { EffectSlider } from './EffectSlider.tsx'
import { Fader } from './Fader.tsx'
import { FilterCurves } from './FilterCurves.tsx'
import { changeEffects, useLiveEffects } from './liveEffects.ts'
import { PresetChoice } from './PresetChoice.tsx'
import { useLiveLevels } from './useLiveLevels.ts'

/**
 * Gives the plain number with its unit: 1000 becomes “1000 Hz”.
 */
const inHz = (hz: number) => `${hz} Hz`

export function Equalizer({ isPlaying }: { isPlaying: boolean }) {
  // gains has one value in dB per band, in the order of EQ_FREQUENCIES, and a missing one counts
  // as 0. A fader changes it by gains.with, which makes a new array and leaves the live one
  // untouched. bypass disables the curve, the filters and the bands, but not the OUT fader.
  const { bypass, gains, hpfFreq, lpfFreq, masterDb } = useLiveEffects()
  const desk = useRef<HTMLDivElement>(null)
  // Asked once, when the component mounts. The first call in a window builds the graph and later
  // ones get the same answer, so opening the equalizer again makes no second audio context.
  const [hasSound] = useState(() => buildAudioGraph() !== null)
  // Stays above the early return, since React needs the same hooks in the same order at every
  // render.
  useLiveLevels(desk, isPlaying)
  if (!hasSound) return <p>Web Audio unavailable — equalizer cannot be displayed.</p>

  return (
    <>
      <div className="effect-values">
        <PresetChoice
          label="Curve"
          name="Equalizer curve preset"
          presets={EQ_CURVE_PRESETS}
          value={matchEqPreset(gains)}
          disabled={bypass}
          onChoose={(id) => changeEffects({ gains: eqPresetGains(id) })}
        />
        <EffectSlider
          field="hpfFreq"
          label="High-pass filter"
          format={formatFrequency}
          say={inHz}
          disabled={bypass}
        />
        <EffectSlider
          field="lpfFreq"
          label="Low-pass filter"
          format={formatFrequency}
          say={inHz}
          disabled={bypass}
        />
      </div>

      <div ref={desk} className="desk">
        <fieldset aria-label="Graphic equalizer" disabled={bypass} className="desk-bands">
          <FilterCurves hpfFreq={hpfFreq} lpfFreq={lpfFreq} />
          {EQ_FREQUENCIES.map((hz, band) => (
            <Fader
              key={hz}
              label={formatFrequency(hz)}
              name={`${formatFrequency(hz)} band`}
              range={BAND_GAIN}
              db={gains[band] ?? 0}
              onChange={(db) => changeEffects({ gains: gains.with(band, db) })}
            >
              <span className="level" />
            </Fader>
          ))}
        </fieldset>
        {/* biome-ignore lint/a11y/useSemanticElements: the element for it can hold nothing */}
        <div
          role="meter"
          aria-label="Output level"
          aria-valuemin={QUIETEST_DB}
          aria-valuemax={0}
          aria-valuenow={QUIETEST_DB}
          className="fader desk-output"
        >
          <span className="fader-value">−∞</span>
          <div className="fader-track">
            <span className="level" />
          </div>
          <span className="fader-label">dB</span>
        </div>
        <fieldset aria-label="Master output gain" className="desk-master">
          <Fader
            label="OUT"
            name="Master output"
            range={EFFECT_RANGES.masterDb}
            db={masterDb}
            onChange={(db) => changeEffects({ masterDb: db })}
          />
        </fieldset>
      </div>
      {/* It keeps its place, so that nothing moves when the music begins. */}
      <p className={clsx('text-small text-faint', isPlaying && 'invisible')}>
        Play a memo to see live levels
      </p>
    </>
  )
}
