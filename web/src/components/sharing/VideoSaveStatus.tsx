/*
 * Shows status lines for the track being prepared for sharing and for the video or audio file
 * being saved. The two come from separate stores, so both lines can be up at once. A line can be
 * closed once its work is over, not while it runs. A saved file's line also goes away by itself,
 * whereas an error stays until it is dismissed or its state is replaced.
 */
import './sharing.css'
import { CircleAlert, FileAudio, FileVideo, Share, X } from 'lucide-react'
import { type ComponentType, useEffect, useSyncExternalStore } from 'react'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { shareState } from './share.ts'
import { dismissVideoSave, useVideoSave, type VideoSaveState } from './videoSave.ts'

/**
 * Eight seconds, counted from when the saved state is seen.
 */
const SAVE_STATUS_CLEAR_MS = 8000

/**
 * Idle is excluded by the type: it has no line, so the caller checks for it first.
 */
function textOf(save: Exclude<VideoSaveState, { state: 'idle' }>) {
  if (save.state === 'failed') return save.error
  if (save.state === 'saved') return `Saved “${save.filename}” to Downloads.`
  const doing = save.kind === 'video' ? 'Making a video of' : 'Saving the audio of'
  return `${doing} “${save.title}”…`
}

/**
 * A failure gets the warning icon whatever was being saved. The check for 'idle' is needed before
 * `kind`, which that state doesn't have.
 */
function iconOf(save: VideoSaveState) {
  if (save.state === 'failed') return CircleAlert
  return save.state !== 'idle' && save.kind === 'audio' ? FileAudio : FileVideo
}

/** How far a track is on its way out of the app, and why it didn't get there. */
export function VideoSaveStatus() {
  const save = useVideoSave()
  const share = useSyncExternalStore(shareState.subscribe, shareState.get)
  // Tied to the `save` object: when it is replaced, the cleanup stops the old timer, which could
  // otherwise dismiss a newer save in the middle of its work.
  useEffect(() => {
    if (save.state !== 'saved') return undefined
    const clearing = setTimeout(dismissVideoSave, SAVE_STATUS_CLEAR_MS)
    return () => clearTimeout(clearing)
  }, [save])
  return (
    <div role="status" className="sharing-status">
      {share && 'preparing' in share && (
        <Line Icon={Share} text={`Preparing “${share.preparing}” to be shared…`} />
      )}
      {share && 'error' in share && (
        <Line Icon={CircleAlert} text={share.error} onClose={() => shareState.set(null)} />
      )}
      {save.state !== 'idle' && (
        <Line
          Icon={iconOf(save)}
          text={textOf(save)}
          progress={save.state === 'making' ? save.progress : undefined}
          onClose={save.state === 'making' ? undefined : dismissVideoSave}
        />
      )}
    </div>
  )
}

interface LineProps {
  Icon: ComponentType<{ className: string }>
  text: string
  /**
   * From 0 to 1. Undefined leaves out both the percentage and the bar, while 0 shows them, hence
   * the comparisons with undefined in `Line`.
   */
  progress?: number | undefined
  /** Only of what is over. */
  onClose?: (() => void) | undefined
}

function Line({ Icon, text, progress, onClose }: LineProps) {
  return (
    <div className="sharing-line">
      <Icon aria-hidden className="size-4 flex-none" />
      <p>
        {text}
        {/* Nobody wants each step read out. */}
        {progress !== undefined && <span aria-hidden> {Math.round(progress * 100)}%</span>}
      </p>
      {progress !== undefined && <progress aria-label="Made" value={progress} />}
      {onClose && (
        <NotebookButton size="icon" tip={false} aria-label="Close" onClick={onClose}>
          <X aria-hidden className="size-3.5" />
        </NotebookButton>
      )}
    </div>
  )
}
