/*
 * Drives the level bars and the loudness meter inside an element straight from the audio graph,
 * once per frame while something plays. Each frame reads the spectrum and the output, smooths the
 * loudness and writes the result to CSS properties. When playback stops or the view goes, the
 * effect's cleanup ends the loop and puts the meters back to zero.
 */
import { type RefObject, useEffect } from 'react'
import { bandLevels, meterDb, meterLevel, meterText } from '../../data/effects/levels.ts'
import { buildAudioGraph } from './audioGraph.ts'
import type { AudioGraph } from './audioRegistry.ts'
import { loudestSample } from './loudestSample.ts'

/** How far a mark that shows the last peak falls with each frame. */
const FALL = 0.012
/**
 * The share of the remaining gap that is closed with each frame: from 0 towards 1 it shows 0.55,
 * then 0.7975, but from 1 towards 0 first 0.88.
 */
const RISE_PACE = 0.55
const FALL_PACE = 0.12

/** Moves the meters of an element with each frame, past React: nothing else is drawn anew. */
function moveLevels(desk: HTMLElement, { context, spectrum, output }: AudioGraph) {
  const bars = Array.from(desk.querySelectorAll<HTMLElement>('.level'))
  const meter = desk.querySelector('[role="meter"]')
  const text = meter?.querySelector('.fader-value')
  const bytes = new Uint8Array(spectrum.frequencyBinCount)
  const peaks = bars.map(() => 0)
  let loudness = 0
  let frame = 0

  const show = (levels: readonly number[]) => {
    for (const [at, bar] of bars.entries()) {
      const level = levels[at] ?? 0
      const peak = Math.max(level, (peaks[at] ?? 0) - FALL)
      peaks[at] = peak
      bar.style.setProperty('--level', level.toFixed(3))
      bar.style.setProperty('--peak', peak.toFixed(3))
    }
    // The loudness is the last of the levels, so its bar must come last in the element, after one
    // bar for each band.
    const loudest = peaks.at(-1) ?? 0
    // The text and the value for screen readers change only when the wording does, not with each
    // frame.
    if (!meter || !text || text.textContent === meterText(loudest)) return
    text.textContent = meterText(loudest)
    meter.ariaValueNow = String(meterDb(loudest))
  }
  const move = () => {
    spectrum.getByteFrequencyData(bytes)
    const goal = meterLevel(loudestSample(output))
    loudness += (goal - loudness) * (goal > loudness ? RISE_PACE : FALL_PACE)
    // The quotient is the width of one frequency bin in hertz.
    show([...bandLevels(bytes, context.sampleRate / spectrum.fftSize), loudness])
    frame = requestAnimationFrame(move)
  }
  move()
  return () => {
    cancelAnimationFrame(frame)
    // Otherwise the marks would fall by a single step and stay there.
    peaks.fill(0)
    show([])
  }
}

/** Shows how loud everything is while something plays. */
export function useLiveLevels(desk: RefObject<HTMLElement | null>, isPlaying: boolean) {
  useEffect(() => {
    const graph = buildAudioGraph()
    if (isPlaying && desk.current && graph) return moveLevels(desk.current, graph)
  }, [desk, isPlaying])
}
