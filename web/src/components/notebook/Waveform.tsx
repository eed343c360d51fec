import { type CSSProperties, type KeyboardEvent, memo, type PointerEvent, useEffect, useRef } from 'react'
import { nearestClock } from '#shared/clock.ts'
import type { UiRecording } from '../../data/types.ts'
import { useLibrary } from '../../state/library.tsx'
import { downsamplePeaks, usePeaks } from '../player/peaks.ts'
import { playbackPositionNow } from '../player/playbackPosition.ts'
import { FramedClip } from './FramedClip.tsx'
import type { ClipRange } from './useClipRange.ts'
import { useStay } from './useStay.ts'
import type { TrackSound } from './useTrackSound.ts'
import { waveformSeekTarget } from './waveformKeys.ts'

const WAVEFORM_BARS = 160
/** Below 1, so that the quiet verse is still seen beside the loud chorus. */
const WAVEFORM_BAR_EXPONENT = 0.62
/** In percent, as the bars themselves: about what their round ends add to them. Silence is ends alone, a dot. */
const ROUND_ENDS = 4

/** As many bars as asked for, over a width of 100. */
function barsPath(values: readonly number[], count: number) {
  const peaks = downsamplePeaks(values, count)
  const bars = peaks.map((value, bar) => {
    const height = Math.max(0, 100 * value ** WAVEFORM_BAR_EXPONENT - ROUND_ENDS)
    return `M${(100 * (bar + 0.5)) / peaks.length} ${50 - height / 2}v${height}`
  })
  return bars.join('')
}

/** Twice, the second time as far as it was played: a moving edge is all that playing changes. */
const Bars = memo(function Bars({ values }: { values: readonly number[] }) {
  const fine = barsPath(values, WAVEFORM_BARS)
  const coarse = barsPath(values, WAVEFORM_BARS / 2)
  return ['bars', 'bars played'].map((className) => (
    <svg key={className} aria-hidden className={className} viewBox="0 0 100 100" preserveAspectRatio="none">
      <path d={fine} vectorEffect="non-scaling-stroke" />
      <path d={coarse} vectorEffect="non-scaling-stroke" className="coarse" />
    </svg>
  ))
})

const fraction = (seconds: number, duration: number) => (duration > 0 ? Math.min(1, seconds / duration) : 0)

interface WaveformProps {
  recording: UiRecording
  sound: TrackSound
  clip: ClipRange
}

/** The track from its start to its end: a click plays from there. */
export function Waveform({ recording, sound, clip }: WaveformProps) {
  const { dispatch } = useLibrary()
  const { duration, trim, isPlaying, position } = sound
  const stays = useStay()
  const { peaks, loading } = usePeaks(recording, stays)
  const isKnown = Boolean(peaks?.length)
  // Without a length nobody can say where in the track they lie.
  const clips = (duration > 0 && recording.snippets) || []
  const frame = useRef<HTMLDivElement>(null)

  const timeAt = ({ clientX }: Pick<PointerEvent, 'clientX'>) => {
    const { left = 0, width = 0 } = frame.current?.getBoundingClientRect() ?? {}
    return width > 0 ? Math.max(0, Math.min((clientX - left) / width, 1)) * duration : 0
  }

  // The player tells its position too rarely for the eye.
  useEffect(() => {
    if (!isPlaying) return undefined
    let next = requestAnimationFrame(function move() {
      frame.current?.style.setProperty('--played', String(fraction(playbackPositionNow(), duration)))
      next = requestAnimationFrame(move)
    })
    return () => cancelAnimationFrame(next)
  }, [isPlaying, duration])

  const press = (event: PointerEvent) => {
    // With Control a Mac opens the menu.
    if (event.button !== 0 || event.ctrlKey) return
    if (event.metaKey) return clip.toggleAt(timeAt(event))
    sound.seek(timeAt(event))
    if (!isPlaying) sound.playOrPause()
  }
  const pressKey = (event: KeyboardEvent) => {
    if (event.metaKey || event.ctrlKey || event.altKey) return
    const target = waveformSeekTarget(event, position, trim)
    if (target === null) return
    event.preventDefault()
    sound.seek(target)
  }

  const label = isKnown ? 'Seek in waveform' : loading || !stays ? 'Loading waveform' : 'Waveform unavailable'
  return (
    <div
      ref={frame}
      className="waveform"
      data-help="notebook-track/waveform"
      style={{ '--played': fraction(position, duration) } as CSSProperties}
    >
      <div
        role="slider"
        tabIndex={0}
        aria-label={label}
        aria-valuemin={trim.startSeconds}
        aria-valuemax={trim.endSeconds}
        aria-valuenow={position}
        aria-valuetext={`${nearestClock(position)} of ${nearestClock(duration)}`}
        className="waveform-sound"
        data-known={isKnown}
        onPointerDown={press}
        onKeyDown={pressKey}
      >
        <Bars values={peaks?.length ? peaks : recording.waveform} />
      </div>
      {clips.map(({ id: clipId, startSeconds, endSeconds }) => (
        <button
          key={clipId}
          type="button"
          aria-label="Open the clip cut from here"
          data-tip={`Clip: ${nearestClock(startSeconds)}–${nearestClock(endSeconds)}`}
          data-help="notebook-track/clip-marks"
          className="clip-mark"
          style={
            {
              '--from': fraction(startSeconds, duration),
              '--length': Math.max(0.004, fraction(endSeconds - startSeconds, duration)),
            } as CSSProperties
          }
          onClick={() => dispatch({ type: 'SELECT_RECORDING', id: clipId })}
        />
      ))}
      {clip.range && (
        <FramedClip range={clip.range} duration={duration} timeAt={timeAt} onChange={clip.change} />
      )}
      <div className="playhead" />
    </div>
  )
}
