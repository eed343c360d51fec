/*
 * Lets the user name a post and a subreddit, makes the video, and opens Reddit's submit page once
 * it is saved. The making itself runs in the shared video save, which has room for one job; the
 * dialog starts it, waits, and then reads the outcome from that shared state. Its own `phase`
 * tells whether the running job was started here, which decides between showing a percentage and
 * showing an obstacle. While the dialog's own job runs, the fields are disabled and the frame
 * can't be closed.
 */
import { clsx } from 'clsx'
import { SquarePlay } from 'lucide-react'
import { useId, useState } from 'react'
import { MAX_VIDEO_SECONDS, videoTooLongMessage } from '#shared/videoJob.ts'
import { Button } from '../controls/Button.tsx'
import { DialogFrame } from '../controls/DialogFrame.tsx'
import {
  DEFAULT_POST_TITLE,
  DEFAULT_SUBREDDIT,
  normalizeSubreddit,
  REDDIT_TITLE_MAX,
  readLastSubreddit,
  redditSubmitUrl,
  redditTitle,
  writeLastSubreddit,
} from './reddit.ts'
import { type ShareTarget, secondsOf } from './shareTarget.ts'
import { startVideoSave, useVideoSave, videoSaveState } from './videoSave.ts'

/**
 * Kept apart from the shared save state, which also changes with saves that were started
 * elsewhere.
 */
type Phase = { kind: 'idle' | 'making' | 'saved' } | { kind: 'failed'; error: string }

/** Why no video can be made now. */
function obstacleFor(seconds: number, isOtherSaving: boolean) {
  // The length comes first, because waiting for another save wouldn't help a track that is too
  // long. Exactly `MAX_VIDEO_SECONDS` is still allowed.
  if (seconds > MAX_VIDEO_SECONDS) return videoTooLongMessage(seconds)
  return isOtherSaving ? 'Another video or audio file is still being saved. Try again when it’s done.' : null
}

/** Makes a video of the track, then opens the page on which the user posts it. */
export function RedditShareDialog({ target, onClose }: { target: ShareTarget; onClose: () => void }) {
  const id = useId()
  const [title, setTitle] = useState(DEFAULT_POST_TITLE)
  // Given as a function, so the stored name is read once at mounting and not with every render.
  const [typed, setTyped] = useState(readLastSubreddit)
  const [phase, setPhase] = useState<Phase>({ kind: 'idle' })
  const save = useVideoSave()
  // Null means that what was typed can't be a subreddit name; it turns the hint into an alert and
  // blocks posting.
  const subreddit = normalizeSubreddit(typed)
  const seconds = secondsOf(target)
  const isMaking = phase.kind === 'making'
  // Progress runs from 0 to 1, so 0.426 is shown as 43%.
  const percent = save.state === 'making' ? Math.round(save.progress * 100) : 0
  // The dialog's own job also puts the shared state into 'making'. Without `!isMaking` it would be
  // reported as another one's and show an error during each post.
  const obstacle = obstacleFor(seconds, save.state === 'making' && !isMaking)
  const canPost = redditTitle(title) !== '' && subreddit !== null && !obstacle
  // An obstacle hides the failure of an earlier try, as it is what stands in the way now.
  const error = obstacle ?? (phase.kind === 'failed' ? phase.error : null)

  const post = async () => {
    // The form can also be submitted with Enter, so the conditions are checked here too and not
    // left to the button.
    if (!canPost || isMaking) return
    // Remembered before the making starts, so the name is kept even if the video fails.
    writeLastSubreddit(subreddit)
    setPhase({ kind: 'making' })
    await startVideoSave(target, { revealInFinder: false })
    // Read afresh from the store: `save` in this closure is still the value from the render in
    // which the user clicked.
    const saved = videoSaveState()
    if (saved.state === 'saved') {
      setPhase({ kind: 'saved' })
      // Opened after the file is there, since the user has to pick it on that page. With
      // 'noopener' the new page gets no handle on this window.
      window.open(redditSubmitUrl(subreddit, title), '_blank', 'noopener')
    } else {
      // Any state other than 'saved' or 'failed', such as 'idle' after a dismissal, carries no
      // reason, so a general sentence stands in.
      const reason = saved.state === 'failed' ? saved.error : 'The video wasn’t saved.'
      setPhase({ kind: 'failed', error: reason })
    }
  }

  return (
    <DialogFrame aria-labelledby={id} className="w-110" onClose={isMaking ? null : onClose}>
      <form
        className="grid gap-3 p-4"
        onSubmit={(event) => {
          // Without this the browser would submit the form itself and reload the page.
          event.preventDefault()
          void post()
        }}
      >
        <header>
          <h2 id={id} className="font-semibold">
            Share to Reddit
          </h2>
          <p className="text-soft">
            Turn your track into a video that can play directly in Reddit’s feed, then post it yourself to the
            subreddit of your choice.
          </p>
        </header>
        <label className="grid gap-1">
          Post title
          <input
            type="text"
            className="field h-8 px-2"
            maxLength={REDDIT_TITLE_MAX}
            disabled={isMaking}
            value={title}
            onChange={(event) => setTitle(event.target.value)}
          />
        </label>
        <div className="grid gap-1">
          <label htmlFor={`${id}subreddit`}>
            Subreddit <span className="text-faint">(optional)</span>
          </label>
          <div className="flex items-center gap-1">
            <span className="text-soft">r/</span>
            <input
              id={`${id}subreddit`}
              type="text"
              className="field h-8 min-w-0 grow px-2"
              placeholder={DEFAULT_SUBREDDIT}
              spellCheck={false}
              autoCapitalize="off"
              disabled={isMaking}
              aria-invalid={subreddit === null}
              aria-describedby={`${id}hint`}
              value={typed}
              onChange={(event) => setTyped(event.target.value)}
            />
          </div>
          <p
            id={`${id}hint`}
            role={subreddit === null ? 'alert' : undefined}
            className={clsx('min-h-8 text-small', subreddit !== null && 'text-soft')}
          >
            {subreddit === null
              ? 'That isn’t a subreddit name: letters, numbers and underscores, as in r/Songwriting.'
              : 'Leave it empty to choose on Reddit. Check the subreddit allows videos.'}
          </p>
        </div>
        {error && <p role="alert">{error}</p>}
        <p className="text-soft">
          On Reddit, choose the Images &amp; Video icon{' '}
          <SquarePlay role="img" aria-label="Images & Video" className="inline size-4 align-text-bottom" />{' '}
          and select your track.
        </p>
        <div className="flex items-center justify-end gap-2">
          <p role="status" className="mr-auto text-soft">
            {isMaking && (
              <>
                Making the video…
                {/* Nobody wants to hear each of them. */}
                <span aria-live="off"> {percent}%</span>
              </>
            )}
            {phase.kind === 'saved' && 'Saved to Downloads.'}
          </p>
          <Button busy={isMaking} onClick={onClose}>
            Done
          </Button>
          <Button type="submit" look="main" busy={isMaking} disabled={!canPost}>
            Post to Reddit
          </Button>
        </div>
      </form>
    </DialogFrame>
  )
}
