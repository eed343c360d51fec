/*
 * Lets one recording's effects be set while they are heard. Mounting makes that recording's
 * effects the live ones, which the controls then display; switches and preset choices change them
 * through changeEffects. Unmounting returns to the effects of the recording the player holds.
 * Reset and “Apply to all tracks” go past changeEffects to functions of their own, and Space
 * reaches the player through the library's dispatch.
 */
import { AudioLines, AudioWaveform, ChartNoAxesColumn, Gauge } from 'lucide-react'
import { type KeyboardEvent, useLayoutEffect } from 'react'
import { BETA_SCOPE } from '../../data/betaScope.ts'
import { formatCompTime, formatDb, formatPercent, formatRatio } from '../../data/effects/effectLabels.ts'
import { COMP_PRESETS, matchCompPreset } from '../../data/effects/effectPresets.ts'
import { getReverbPreset, REVERB_PRESETS } from '../../data/effects/reverbPresets.ts'
import { useLibrary } from '../../state/library.tsx'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { useStopBySpace } from '../recording/TakeRecorderProvider.tsx'
import { EffectSection } from './EffectSection.tsx'
import { EffectSlider } from './EffectSlider.tsx'
import { Equalizer } from './Equalizer.tsx'
import {
  applyLiveEffectsToAll,
  changeEffects,
  clearRecordingEffects,
  hearHeldRecording,
  selectEffectsRecording,
  useLiveEffects,
} from './liveEffects.ts'
import { PresetChoice } from './PresetChoice.tsx'
import { useEffectsLoaded, useHasEffects } from './recordingEffects.ts'

/** What one recording sounds like. Every change is heard at once. */
export function TrackEffectsPanel({ recordingId }: { recordingId: string }) {
  const { state, dispatch } = useLibrary()
  // The live effects are one set for the window, not looked up by recordingId. They belong to this
  // recording only once it has been selected below.
  const effects = useLiveEffects()
  // Disables the outer fieldset, and with it the controls inside, so nothing can be changed before
  // the stored effects are there.
  const isLoaded = useEffectsLoaded()
  // Decides whether Reset does anything. aria-disabled doesn't hold back a click, so the button's
  // handler checks this as well.
  const hasEffects = useHasEffects(recordingId)
  // A layout effect runs before the browser paints, so the panel isn't first seen with another
  // track's settings. It runs again when recordingId changes.
  useLayoutEffect(() => selectEffectsRecording(recordingId), [recordingId])
  // Returns the function instead of calling it, which makes it the cleanup. With no dependencies
  // it runs when the panel is unmounted, not when recordingId changes.
  useLayoutEffect(() => hearHeldRecording, [])
  const stopRecording = useStopBySpace()

  /** The library leaves the keys of every field alone, but whoever moves a slider wants to hear it. */
  const onKeyDown = (event: KeyboardEvent) => {
    // Sliders are inputs. A focused button or select isn't, and keeps its own use of Space.
    if (event.code !== 'Space' || !(event.target instanceof HTMLInputElement)) return
    // Comes before the check for repeats, so that the repeats of a held key are stopped from
    // acting on the field too.
    event.preventDefault()
    // Otherwise holding Space down would switch playback on and off at each repeat.
    if (event.repeat) return
    // If useStopBySpace has handed over a function, Space calls that and leaves playback alone.
    if (stopRecording) stopRecording()
    else dispatch({ type: 'PLAY_TOGGLE', id: recordingId })
  }

  // bypass is the equalizer's switch turned round: on means bypass is false. The reverb's preset
  // is a stored id, while the compressor's is found from its values by matchCompPreset.
  const { bypass, compEnabled, normalizeEnabled, reverbEnabled, reverbPresetId } = effects
  return (
    <fieldset disabled={!isLoaded} onKeyDown={onKeyDown}>
      <div className="flex justify-end gap-2">
        {BETA_SCOPE.applyEffectsToAll && (
          <NotebookButton
            size="sm"
            onClick={() => applyLiveEffectsToAll(state.recordings.map(({ id }) => id))}
          >
            Apply to all tracks
          </NotebookButton>
        )}
        <NotebookButton
          size="sm"
          // A disabled one would lose the focus by its own press.
          aria-disabled={!hasEffects}
          onClick={() => hasEffects && clearRecordingEffects(recordingId)}
        >
          Reset
        </NotebookButton>
      </div>

      <EffectSection
        Icon={ChartNoAxesColumn}
        title="Equalizer"
        on={!bypass}
        onChange={(on) => changeEffects({ bypass: !on })}
      >
        <Equalizer isPlaying={state.playback.playing} />
      </EffectSection>

      <EffectSection
        Icon={Gauge}
        title="Compressor"
        on={compEnabled}
        onChange={(on) => changeEffects({ compEnabled: on })}
      >
        <fieldset aria-label="Compressor" className="effect-values">
          <PresetChoice
            label="Preset"
            name="Compressor preset"
            presets={COMP_PRESETS}
            value={matchCompPreset(effects)}
            disabled={!compEnabled}
            onChoose={(id) => changeEffects(COMP_PRESETS.find((preset) => preset.id === id)?.values ?? {})}
          />
          <EffectSlider field="compThreshold" label="Thresh" format={formatDb} disabled={!compEnabled} />
          <EffectSlider field="compRatio" label="Ratio" format={formatRatio} disabled={!compEnabled} />
          <EffectSlider field="compAttack" label="Attack" format={formatCompTime} disabled={!compEnabled} />
          <EffectSlider field="compRelease" label="Release" format={formatCompTime} disabled={!compEnabled} />
        </fieldset>
      </EffectSection>

      <EffectSection
        Icon={AudioLines}
        title="Normalizer"
        on={normalizeEnabled}
        onChange={(on) => changeEffects({ normalizeEnabled: on })}
      />

      <EffectSection
        Icon={AudioWaveform}
        title="Reverb"
        on={reverbEnabled}
        onChange={(on) => changeEffects({ reverbEnabled: on })}
      >
        <fieldset aria-label="Reverb" className="effect-values">
          <PresetChoice
            label="Preset"
            name="Reverb preset"
            presets={REVERB_PRESETS}
            value={reverbPresetId}
            disabled={!reverbEnabled}
            onChoose={(id) => changeEffects({ reverbPresetId: id, reverbMix: getReverbPreset(id).mix })}
          />
          <EffectSlider field="reverbMix" label="Mix" format={formatPercent} disabled={!reverbEnabled} />
        </fieldset>
      </EffectSection>
    </fieldset>
  )
}
