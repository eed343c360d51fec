import './sharing.css'
import { FileAudio, FileVideo, Share, X } from 'lucide-react'
import { type ComponentType, useEffect, useSyncExternalStore } from 'react'
import { NotebookButton } from '../controls/NotebookButton.tsx'
import { shareTrouble } from './share.ts'
import { dismissVideoSave, useVideoSave, type VideoSaveState } from './videoSave.ts'

const SAVE_STATUS_CLEAR_MS = 8000

function textOf(save: Exclude<VideoSaveState, { state: 'idle' }>) {
  if (save.state === 'failed') return save.error
  if (save.state === 'saved') return `Saved “${save.filename}” to Downloads.`
  const doing = save.kind === 'video' ? 'Making a video of' : 'Saving the audio of'
  return `${doing} “${save.title}”… ${Math.round(save.progress * 100)}%`
}

/** How far the file is that is made for Downloads, and why a track wasn't shared. */
export function VideoSaveStatus() {
  const save = useVideoSave()
  const trouble = useSyncExternalStore(shareTrouble.subscribe, shareTrouble.get)
  useEffect(() => {
    if (save.state !== 'saved') return undefined
    const clearing = setTimeout(dismissVideoSave, SAVE_STATUS_CLEAR_MS)
    return () => clearTimeout(clearing)
  }, [save])
  return (
    <div role="status" className="sharing-status">
      {trouble && <Line Icon={Share} text={trouble} onClose={() => shareTrouble.set(null)} />}
      {save.state !== 'idle' && (
        <Line
          Icon={save.kind === 'audio' ? FileAudio : FileVideo}
          text={textOf(save)}
          progress={save.state === 'making' ? save.progress : undefined}
          onClose={dismissVideoSave}
        />
      )}
    </div>
  )
}

interface LineProps {
  Icon: ComponentType<{ className: string }>
  text: string
  /** While it's being made, and can't be closed. */
  progress?: number | undefined
  onClose: () => void
}

function Line({ Icon, text, progress, onClose }: LineProps) {
  return (
    <div className="sharing-line">
      <Icon aria-hidden className="size-4 flex-none" />
      <p>{text}</p>
      {progress === undefined ? (
        <NotebookButton size="icon" tip={false} aria-label="Close" onClick={onClose}>
          <X aria-hidden className="size-3.5" />
        </NotebookButton>
      ) : (
        <progress aria-label="Made" value={progress} />
      )}
    </div>
  )
}
