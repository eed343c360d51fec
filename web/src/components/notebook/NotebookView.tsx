/*
 * Draws the main screen and joins the hooks behind it. The ribbon, the search field, the chips and
 * the end of the list all change the filters through the same choose, and the memos that pass come
 * back as shown. The open track is worked out from these, the filters and the state of the blank
 * track, then goes to the list as a row id and to the panel as a memo. Clicks and swipes on rows
 * go back to the library as actions or commands.
 */
import './notebook.css'
import { type CSSProperties, useMemo, useState } from 'react'
import { listRowId } from '../../data/takeFamilies.ts'
import { useStableCallback } from '../../lib/useStableCallback.ts'
import { useEdition } from '../../state/edition.tsx'
import { useLibrary } from '../../state/library.tsx'
import { usePreferences } from '../../state/settings.tsx'
import { archive, keep } from '../../state/trackCommands.ts'
import { NewTrackDraft } from '../recording/NewTrackDraft.tsx'
import { SharingDialogs } from '../sharing/SharingDialogs.tsx'
import { VideoSaveStatus } from '../sharing/VideoSaveStatus.tsx'
import { CalendarRibbon } from './CalendarRibbon.tsx'
import { ConfirmationDialog } from './ConfirmationDialog.tsx'
import { rowClickActions } from './clicksAndMenus.ts'
import { FilterChips } from './FilterChips.tsx'
import { ListEnd } from './ListEnd.tsx'
import type { RowActions } from './MemoRow.tsx'
import { bucketCounts, monthsFor } from './memoFilters.ts'
import { NotebookTopBar } from './NotebookTopBar.tsx'
import { OpenedTrack } from './OpenedTrack.tsx'
import { RecordingList } from './RecordingList.tsx'
import { SearchField } from './SearchField.tsx'
import { StatusLine } from './StatusLine.tsx'
import { TrackPanel } from './TrackPanel.tsx'
import { TooltipFrame } from './tooltip.tsx'
import { useArchiveWidth } from './useArchiveWidth.ts'
import { useArrival } from './useArrival.ts'
import { useBlankTrack } from './useBlankTrack.ts'
import { useFindShortcut } from './useFindShortcut.ts'
import { useNotebookList } from './useNotebookList.ts'
import { useOpenTrack } from './useOpenTrack.ts'
import { WidthSeparator } from './WidthSeparator.tsx'

/**
 * No limit by year, month or words. Counting with it covers all memos, whatever the filters on the
 * screen are.
 */
const EVERYTHING = { year: 'all', month: 'all', search: '' }

/** The main screen: the library on the left, the open track on the right. */
export default function NotebookView() {
  // Kept whole, since the archive and keep commands take the library itself and not just its state
  // and dispatch.
  const library = useLibrary()
  const { state, dispatch } = library
  const { autoPlayOnClick } = usePreferences()
  const edition = useEdition()
  // The year comes apart from the choice and is laid over it wherever filters are handed on, so
  // that the ribbon, the list and its end all go by the same one.
  const { memos, years, year, shown, counts, elsewhere, choice, choose } = useNotebookList(state.recordings)
  const { quiet, toggleQuiet, searchBox } = useFindShortcut()
  const { phase, goTo, show } = useArrival(memos, { ...choice, year }, choose)
  // Stands between its neighbours for a reason: it needs show from the arrival, and the open track
  // below needs to know whether the blank one is open and which track it holds.
  const blank = useBlankTrack(show)
  // Not the panel's own: that gives way to the blank track.
  const [repeats, setRepeats] = useState(false)
  const open = useOpenTrack(memos, shown, choice, { heldTrackId: blank.heldTrackId, isBlank: blank.isOpen })

  // Of a take it's the row of its family.
  const openRowId = useMemo(
    () => open && listRowId(open.recording, new Set(shown.map(({ id }) => id))),
    [open, shown],
  )
  const months = useMemo(() => monthsFor(memos, year), [memos, year])
  // Changes only with the memos, unlike counts, so typing a search doesn't count everything again.
  const mostCounts = useMemo(() => bucketCounts(memos, EVERYTHING), [memos])
  // As a string the key compares by content: counts made anew with the same numbers give the same
  // key.
  const width = useArchiveWidth(JSON.stringify([mostCounts, edition]))

  // The blank track closes first, because while it's open the draft stands in the panel's place
  // and would cover the track just clicked. The actions are then dispatched in the order they were
  // given, which may matter as each one works on the state the last one left.
  const onRowClick = useStableCallback<Parameters<RowActions['onRowClick']>, void>(({ recording }, keys) => {
    blank.close()
    const actions = rowClickActions(recording, state.playback, keys, { autoPlay: autoPlayOnClick })
    for (const action of actions) dispatch(action)
  })
  // Left archives, the other direction keeps. Only the swiped row is meant, even if others are
  // selected.
  const onRowSwipe = useStableCallback<Parameters<RowActions['onRowSwipe']>, void>(
    ({ id }, direction, anchor) => (direction === 'left' ? archive : keep).run(library, [id], anchor),
  )

  // In quiet mode the library is hidden but stays mounted, so its parts keep their state, while
  // the separator is taken out. Choosing a year puts the month back to all. What lies outside the
  // filters is held back until the last row is drawn: before that the end of the list gets null
  // and 0.
  return (
    <TooltipFrame
      className="notebook"
      style={
        { '--archive-width': `${width.drawn}px`, '--archive-min': `${width.minimum}px` } as CSSProperties
      }
    >
      <NotebookTopBar />
      <CalendarRibbon
        years={years}
        months={months}
        year={year}
        month={choice.month}
        quiet={quiet}
        onYear={(chosen) => choose({ year: chosen, month: 'all' })}
        onMonth={(month) => choose({ month })}
      />
      <div className="notebook-body">
        <section aria-label="Recording library" className="library" hidden={quiet}>
          <div className="library-controls">
            <SearchField ref={searchBox} search={choice.search} onSearch={(search) => choose({ search })} />
            <FilterChips
              ref={width.chips}
              counts={counts}
              mostCounts={mostCounts}
              bucket={choice.bucket}
              edition={edition}
              onBucket={(bucket) => choose({ bucket })}
            />
          </div>
          <StatusLine />
          <RecordingList
            memos={shown}
            edition={edition}
            isEveryYear={year === 'all'}
            filterKey={JSON.stringify([year, choice.month, choice.bucket, choice.search])}
            openId={openRowId}
            selectedIds={state.selectedIds}
            onRowClick={onRowClick}
            onRowSwipe={onRowSwipe}
          >
            {(isEndDrawn) => (
              <ListEnd
                isEmpty={shown.length === 0}
                filter={{ ...choice, year }}
                counts={counts}
                elsewhere={isEndDrawn ? elsewhere : null}
                notListed={isEndDrawn ? state.notListedCount : 0}
                edition={edition}
                onFilter={choose}
              />
            )}
          </RecordingList>
        </section>
        {!quiet && (
          <WidthSeparator
            width={width.drawn}
            minimum={width.minimum}
            isDragging={width.isDragging}
            {...width.separator}
          />
        )}
        {blank.isOpen ? (
          <main aria-label="Track" data-help="notebook-track" className="track-panel">
            <NewTrackDraft onCreated={blank.onCreated} onDone={blank.onDone} />
          </main>
        ) : (
          <TrackPanel
            memo={open}
            arrival={phase}
            repeats={repeats}
            onRepeat={setRepeats}
            quiet={quiet}
            onQuiet={toggleQuiet}
            onTrackMade={goTo}
          />
        )}
      </div>
      <OpenedTrack open={open} />
      <VideoSaveStatus />
      <ConfirmationDialog />
      <SharingDialogs />
    </TooltipFrame>
  )
}
