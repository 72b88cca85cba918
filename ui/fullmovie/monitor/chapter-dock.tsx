/*
 * Shows the chapters as a row of tiles that can be dragged or pressed, with the monitor window
 * above them while it is open. Entries are derived from the movie's chapters, its ceremony and the
 * reports of the chapter panels. One monitor, kept for the life of the dock, holds what is
 * selected and open; tile presses and the selection effects both act on it, and the window gets
 * the entry that matches its selection. A new order goes back to the movie, from which the entries
 * follow again.
 */
import './chapter-dock.css';
import { MonitorPlay } from 'lucide-react';
import { type KeyboardEvent, useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { DockButton } from '../../kit/dock.tsx';
import { useReordering } from '../../kit/reordering.ts';
import { useMovie, useRecord } from '../context.ts';
import { orderChapters } from '../model/chapter-list.ts';
import type { ChapterMonitorEntry } from '../model/hand-over.ts';
import { monitorEntries, newlyPlayable, playableIds } from '../model/monitor-entries.ts';
import { ChapterDurationLabel } from './chapter-length.tsx';
import { type ChapterMonitor, createChapterMonitor } from './chapter-monitor.ts';
import { ChapterMonitorWindow } from './monitor-window.tsx';
import { useOwnColumn } from './own-column.ts';

const TILE_GAP = 6;

const useEntries = (): ChapterMonitorEntry[] => {
  const chapters = useRecord((record) => record.chapters);
  const ceremony = useRecord((record) => record.ceremony);
  const reports = useStore(useMovie().reports);
  // The list is built anew on each call, so the memo keeps its identity; otherwise each render
  // would run the selection effect below again.
  return useMemo(() => monitorEntries(chapters, reports, ceremony), [chapters, reports, ceremony]);
};

/** The chapter that was opened or added last is chosen, else the one whose film came last. */
const useSelection = (monitor: ChapterMonitor, entries: ChapterMonitorEntry[]): void => {
  const viewed = useRecord((record) => record.viewedChapterId);
  const known = useRef<Set<string> | null>(null);
  // Runs when the viewed chapter changes, not on each render, so a tile picked afterwards stays
  // picked. It has to come before the next effect, which reads the selection it has just made.
  useEffect(() => {
    if (viewed) monitor.select(viewed);
  }, [monitor, viewed]);
  useEffect(() => {
    const playable = playableIds(entries);
    const { selectedId } = monitor.state.getState();
    const isFirstLook = known.current === null;
    // On the first look nothing counts as new: the selected chapter stays if it can be played,
    // else the first playable one is taken. Later, with opening known and party just finished,
    // next is party.
    const next = isFirstLook
      ? (playable.find((id) => id === selectedId) ?? playable[0])
      : newlyPlayable(entries, known.current ?? new Set());
    // An offer is ignored while something plays. Without one, a selection whose chapter is gone
    // moves to the first playable tile, then to the first tile, then to null.
    if (!viewed && next) monitor.offer(next);
    else if (!entries.some(({ id }) => id === selectedId))
      monitor.select(playable[0] ?? entries[0]?.id ?? null);
    // Replaced whole, so a chapter that loses its film and gets one again counts as new. A film
    // whose offer was ignored is known from here on and is not offered again.
    known.current = new Set(playable);
  }, [monitor, entries, viewed]);
};

/** All chapters along the bottom, in film order, and the monitor that plays them. */
export const ChapterDock = ({ visible }: { visible: boolean }) => {
  const movie = useMovie();
  const [monitor] = useState(createChapterMonitor);
  const entries = useEntries();
  const { isOpen, selectedId } = useStore(monitor.state);
  useSelection(monitor, entries);
  useOwnColumn(monitor.place, isOpen);
  // Hiding the dock pauses the film but leaves the selection and the open window as they were.
  useEffect(() => {
    if (!visible) monitor.player.pause();
  }, [visible, monitor]);
  const reorder = useReordering({
    keys: entries.map(({ id }) => id),
    gap: TILE_GAP,
    across: true,
    onMove: (ids) => movie.changeChapters((chapters) => orderChapters(chapters, ids)),
  });
  const press = (event: KeyboardEvent, id: string): void => {
    // A div with the button role gets no key presses turned into clicks by the browser, and Space
    // would scroll the page.
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    monitor.toggle(id);
  };
  return (
    <div className="hm-movie-controls">
      {isOpen && (
        <ChapterMonitorWindow
          monitor={monitor}
          entry={entries.find(({ id }) => id === selectedId)}
        />
      )}
      <aside className="hm-dock" aria-label="Chapters">
        <span className="caps">CHAPTERS</span>
        <div className="hm-docktiles">
          {entries.map((entry) => (
            // biome-ignore lint/a11y/useSemanticElements: a button could not be dragged
            <div
              key={entry.id}
              role="button"
              tabIndex={0}
              title={entry.name}
              className={[
                'vel-dockround',
                isOpen && entry.id === selectedId && 'is-active',
                entry.pending && 'is-pending',
              ]
                .filter(Boolean)
                .join(' ')}
              onKeyDown={(event) => press(event, entry.id)}
              {...reorder(entry.id, () => monitor.toggle(entry.id))}
            >
              <b>{entry.name}</b>
              <span>
                <ChapterDurationLabel entry={entry} />
              </span>
            </div>
          ))}
        </div>
        <DockButton
          open={isOpen}
          title="Monitor"
          aria-label="Monitor"
          onClick={() => monitor.toggle(null)}
        >
          <MonitorPlay aria-hidden="true" />
        </DockButton>
      </aside>
    </div>
  );
};
