import './words.css'
import { memo, type Ref, useEffect, useRef } from 'react'
import { wantsCalm } from '../../../lib/wantsCalm.ts'
import { usePlaybackPosition } from '../../player/playbackPosition.ts'
import type { MemoLine } from '../memos.ts'
import { StyledText } from '../StyledText.tsx'
import { activeLineIndex, type LineSpan } from './lineTiming.ts'

interface LinesProps {
  lines: readonly MemoLine[]
  showChords: boolean
}

interface LyricLinesProps extends LinesProps {
  /** When each line is sung. */
  spans: readonly (LineSpan | null)[]
  /** The player holds this take. */
  playbackTarget: boolean
  playing: boolean
}

/** The words of a take, to read along. The line being sung is lit and kept in sight. */
export function LyricLines({ lines, showChords, spans, playbackTarget, playing }: LyricLinesProps) {
  const seconds = usePlaybackPosition()
  const lit = playbackTarget ? activeLineIndex(spans, seconds) : -1
  const litLine = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!playing || lit < 0) return
    litLine.current?.scrollIntoView({ block: 'nearest', behavior: wantsCalm() ? 'instant' : 'smooth' })
  }, [lit, playing])
  return <Lines lines={lines} showChords={showChords} lit={lit} litLine={litLine} />
}

interface LineTextProps {
  line: MemoLine
  index: number
  showChords: boolean
}

/**
 * Its two parts say what they are, so that a click can open the editor in that place. They aren't paragraphs: whoever copies the
 * song would get a blank line after every line.
 */
export function LineText({ line, index, showChords }: LineTextProps) {
  const chords = showChords && line.chords
  return (
    <>
      {chords && (
        <div className="chords" data-caret="chord" data-line={index}>
          <StyledText text={chords} marks={line.chordMarks} baseBold />
        </div>
      )}
      {(line.text || !chords) && (
        <div data-caret="lyric" data-line={index}>
          {line.text ? <StyledText text={line.text} marks={line.marks} /> : <br />}
        </div>
      )}
    </>
  )
}

interface LitLinesProps extends LinesProps {
  lit: number
  litLine: Ref<HTMLDivElement>
}

/** Drawn anew when another line is lit, not with every move of the player. */
const Lines = memo(function Lines({ lines, showChords, lit, litLine }: LitLinesProps) {
  return lines.map((line, index) => (
    <div
      // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
      key={index}
      ref={index === lit ? litLine : undefined}
      className="lyric-line"
      aria-current={index === lit || undefined}
    >
      <LineText line={line} index={index} showChords={showChords} />
    </div>
  ))
})
