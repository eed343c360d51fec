import './player.css'
import { clsx } from 'clsx'
import { EllipsisVertical, Pause, Play, Repeat, Scissors } from 'lucide-react'
import { ContextMenu, DropdownMenu } from 'radix-ui'
import { useEffect, useRef, useState } from 'react'
import { elapsedClock, nearestClock } from '#shared/clock.ts'
import { errorMessage } from '#shared/errorMessage.ts'
import { createSnippet } from '../../data/api/clips.ts'
import { showsRepeat } from '../../data/edition.ts'
import type { UiRecording } from '../../data/types.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { useMenuChoice } from '../controls/useMenuChoice.ts'
import { usePlaybackError } from '../player/heldAudio.ts'
import { useReadyAudio } from '../player/useReadyAudio.ts'
import { NotebookPrivateLinks } from '../sharing/NotebookPrivateLinks.tsx'
import { shareTargetOf } from '../sharing/shareTarget.ts'
import { trackMenuItems } from './clicksAndMenus.ts'
import { ReprocessingLine } from './ReprocessingLine.tsx'
import { heardPart, isCuttable } from './snippetRange.ts'
import { TrackMenuEntries } from './TrackMenuEntries.tsx'
import { useClipRange } from './useClipRange.ts'
import { useTrackSound } from './useTrackSound.ts'
import { Waveform } from './Waveform.tsx'

interface NotebookPlayerProps {
  recording: UiRecording
  repeats: boolean
  onToggleRepeat: () => void
  onClipMade: (clipId: string) => void
}

/** Plays the open track, and cuts clips from it. */
export function NotebookPlayer({ recording, repeats, onToggleRepeat, onClipMade }: NotebookPlayerProps) {
  const { id, audioMissing, wordsOnly } = recording
  const { dispatch, refresh, editsSaved } = useLibrary()
  const edition = useEdition()
  const sound = useTrackSound(recording)
  const clip = useClipRange(sound)
  const playbackError = usePlaybackError(id)
  useReadyAudio(audioMissing ? null : recording)
  const [isCutting, setCutting] = useState(false)
  const [clipError, setClipError] = useState<string | null>(null)
  const { range } = clip
  const heard = range && heardPart(range, sound.trim)
  const isHeardCuttable = heard !== null && isCuttable(heard, sound.duration)
  const canCut = isHeardCuttable && !isCutting
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  const makeClip = async () => {
    if (!canCut) return
    setClipError(null)
    setCutting(true)
    try {
      // The clip gets the words of its part, as they are now.
      await editsSaved()
      const clipId = await createSnippet(id, heard)
      // Whoever has opened another track meanwhile stays there.
      if (!isShown.current) return void refresh({ force: true })
      dispatch({ type: 'END_SNIPPET_SELECT' })
      onClipMade(clipId)
    } catch (error) {
      setClipError(errorMessage(error))
    } finally {
      setCutting(false)
    }
  }

  const menuButton = useRef<HTMLButtonElement>(null)
  const waveform = useRef<HTMLDivElement>(null)
  const fromButton = useMenuChoice(() => menuButton.current?.focus())
  const fromWaveform = useMenuChoice(() =>
    waveform.current?.querySelector<HTMLElement>('[role="slider"]')?.focus(),
  )
  const entries = {
    groups: trackMenuItems(recording, [id], edition),
    recording,
    ids: [id],
    tell: (error: string | null) => {
      if (isShown.current) setClipError(error)
      return isShown.current
    },
  }

  const { isPlaying, position, duration } = sound
  const PlayIcon = isPlaying ? Pause : Play
  return (
    <section aria-label="Player" data-help="notebook-track/player" className="player">
      <NotebookButton
        size="icon"
        tip="brief"
        className="play-button"
        aria-label="Play recording"
        aria-pressed={isPlaying}
        disabled={audioMissing}
        onClick={sound.playOrPause}
      >
        <PlayIcon aria-hidden className={clsx('size-5 fill-current', !isPlaying && 'translate-x-px')} />
      </NotebookButton>
      {audioMissing ? (
        <p className="self-center text-soft">
          {wordsOnly ? 'Text only — no recording.' : 'Audio file missing — playback unavailable.'}
        </p>
      ) : (
        <ContextMenu.Root>
          <ContextMenu.Trigger asChild>
            <div ref={waveform}>
              <Waveform recording={recording} sound={sound} clip={clip} />
            </div>
          </ContextMenu.Trigger>
          <ContextMenu.Portal>
            <ContextMenu.Content className="menu" onCloseAutoFocus={fromWaveform.onCloseAutoFocus}>
              {range && (
                <>
                  <ContextMenu.Item
                    className="menu-item"
                    disabled={!canCut}
                    onSelect={() => fromWaveform.choose(makeClip)}
                  >
                    <Scissors aria-hidden className="size-3.5" /> Create track from clip
                  </ContextMenu.Item>
                  <ContextMenu.Separator className="menu-line" />
                </>
              )}
              <TrackMenuEntries
                kit={ContextMenu}
                choose={fromWaveform.choose}
                target={heard && !isHeardCuttable ? null : shareTargetOf(recording, heard)}
                {...entries}
              />
            </ContextMenu.Content>
          </ContextMenu.Portal>
        </ContextMenu.Root>
      )}
      <div className="player-tools">
        <span className="text-small text-soft">
          {elapsedClock(position)}
          {duration > 0 && <span className="text-faint"> / {elapsedClock(duration)}</span>}
        </span>
        <span className="grow" />
        {!wordsOnly && showsRepeat(edition) && (
          <NotebookButton
            size="icon"
            tip="brief"
            aria-label="Repeat recording"
            aria-pressed={repeats}
            onClick={onToggleRepeat}
          >
            <Repeat aria-hidden className="size-4" />
          </NotebookButton>
        )}
        {!wordsOnly && (
          <NotebookButton
            size="icon"
            tip="brief"
            data-help="notebook-track/clipping"
            aria-label={range ? 'Cancel snippet selection' : 'Select a snippet'}
            aria-pressed={range !== null}
            disabled={audioMissing || duration === 0}
            onClick={() => clip.toggleAt(position)}
          >
            <Scissors aria-hidden className="size-4" />
          </NotebookButton>
        )}
        <DropdownMenu.Root>
          <DropdownMenu.Trigger asChild>
            <NotebookButton
              ref={menuButton}
              size="icon"
              tip="brief"
              data-help="notebook-track/track-menu"
              aria-label="Memo actions"
            >
              <EllipsisVertical aria-hidden className="size-4" />
            </NotebookButton>
          </DropdownMenu.Trigger>
          <DropdownMenu.Portal>
            <DropdownMenu.Content
              className="menu"
              side="left"
              align="start"
              sideOffset={4}
              onCloseAutoFocus={fromButton.onCloseAutoFocus}
            >
              <TrackMenuEntries
                kit={DropdownMenu}
                choose={fromButton.choose}
                target={shareTargetOf(recording)}
                {...entries}
              />
            </DropdownMenu.Content>
          </DropdownMenu.Portal>
        </DropdownMenu.Root>
      </div>
      {range && (
        <div className="framed-line">
          {nearestClock(range.startSeconds)}–{nearestClock(range.endSeconds)}
          <NotebookButton variant="tool" size="sm" disabled={!canCut} onClick={() => void makeClip()}>
            Create track from clip
          </NotebookButton>
        </div>
      )}
      <ReprocessingLine id={id} />
      {[playbackError, clipError].map(
        (error) =>
          error && (
            <p key={error} role="alert" className="player-note">
              {error}
            </p>
          ),
      )}
      <NotebookPrivateLinks recordingId={id} />
    </section>
  )
}
