/*
 * Lays the transcripts out as cards and connects them with the board object, which holds the state
 * that outlasts a render. Rows are made from the files and their order, each row gets a rectangle,
 * and what is not hidden is drawn. After each render the board is handed the current cards,
 * listeners and playback, so its handlers need not be made anew. The selection, the card being
 * moved and the width come back through the store.
 */
import './transcript-board.css';
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { SpeechClip } from '../../../../common/films/documentary.ts';
import type { CardPositions } from '../../../../common/films/script.ts';
import { Button } from '../../../kit/controls.tsx';
import { EmptyState } from '../../../kit/empty-state.tsx';
import { ResizeEdges } from '../../../kit/resize-edges.tsx';
import type { ViewerReport } from '../viewer/model/viewer-clip.ts';
import { createTranscriptBoard, type TranscriptListener } from './board.ts';
import { TranscriptCard } from './card.tsx';
import { boardSize, cardRect, contentSize, heightForText } from './model/card-places.ts';
import { spokenSpan, type TranscriptFile, transcriptRows } from './model/rows.ts';

/**
 * Kept outside the component because a default written as `[]` would be a new array at each
 * render, and `rows` would be computed again each time.
 */
const NO_ORDER: string[] = [];
const NO_POSITIONS: CardPositions = {};

interface Props extends TranscriptListener {
  /** With the words that may be shown. */
  map: { files: TranscriptFile[] };
  /** The footage. */
  files: { path: string }[];
  /** Of their paths. */
  order?: string[];
  positions?: CardPositions;
  /** A clip to be shown on its card; each request is a new object. */
  revealClip: { clip: SpeechClip } | null;
  playback: ViewerReport;
  /** The speech is still being written down: nobody knows yet whether there is none. */
  isWaiting?: boolean;
}

/** The speech of each file as a card of text on a free board. */
export const TranscriptBoard = ({
  map,
  files,
  order = NO_ORDER,
  positions = NO_POSITIONS,
  revealClip,
  playback,
  isWaiting = false,
  ...listener
}: Props) => {
  // The function is passed, not called, so React creates one board and keeps it while the
  // component is mounted.
  const [board] = useState(createTranscriptBoard);
  const { near, width, selected, topmost, moved } = useStore(board.state);
  const area = useRef<HTMLDivElement>(null);
  const revealed = useRef<Props['revealClip']>(null);

  // Splitting all words into paragraphs is the costly step here, and playback renders this often;
  // the parent has to keep `map`, `files` and `order` the same objects for this to help.
  const rows = useMemo(() => transcriptRows(map.files, files, order), [map, files, order]);
  const size = boardSize(width ?? 0, map.files.length);
  const cards = rows.map((row) => {
    // While a card is being moved its rectangle comes from the store, ahead of the saved position.
    const isMoved = moved?.path === row.path;
    const rect = cardRect(
      positions[row.path],
      board.slotOf(row.path),
      size,
      heightForText(row.text, size),
    );
    return { row, rect: isMoved ? moved.rect : rect };
  });
  // Nothing is placed until the width is known. After that, no visible card leads to the empty
  // state, unless speech is awaited and there are no cards at all; cards that are all hidden bring
  // the button that restores them.
  const shown = width === null ? [] : cards.filter(({ rect }) => !rect.hidden);

  // Without dependencies on purpose: it runs after each render, and before the effects below,
  // since React runs a component's layout effects in order.
  useLayoutEffect(() => {
    const known = new Set(files.map(({ path }) => path));
    const usable = map.files.filter(({ path }) => known.has(path));
    board.draw({ ...listener, files: usable, cards, positions, size, playback });
  });
  useLayoutEffect(() => board.attach(area.current as HTMLDivElement), [board]);
  useLayoutEffect(() => {
    // Requests are compared as objects, so the same clip can be asked for twice. One that fails is
    // not noted down and is tried again after the next render.
    if (width === null || !revealClip || revealed.current === revealClip) return;
    // Its card may come later.
    if (board.reveal(revealClip.clip)) revealed.current = revealClip;
  });

  return (
    <div ref={area} className="doc-board">
      {width !== null && shown.length === 0 && !(isWaiting && cards.length === 0) ? (
        <EmptyState
          alone
          title="No script available."
          action={cards.length > 0 && <Button onClick={board.restore}>Restore files</Button>}
        />
      ) : (
        <div className="doc-cards" style={contentSize(shown, size)}>
          {shown.map(({ row, rect: { x, y, width, height } }) => {
            // Also true while paused, so the spoken word stays marked. A missing time becomes -1,
            // which lies before a word that starts at 0 or later.
            const isHeld = playback.id !== null && playback.path === row.path;
            return (
              <section
                key={row.path}
                className={`doc-card ${isHeld ? 'is-playing' : ''}`}
                style={{
                  ...{ translate: `${x}px ${y}px`, width, height },
                  zIndex: Number(topmost === row.path),
                }}
                onPointerDownCapture={() => board.state.setState({ topmost: row.path })}
              >
                <TranscriptCard
                  board={board}
                  row={row}
                  isNear={near.has(row.path)}
                  isSelected={selected?.path === row.path}
                  isPlaying={isHeld && playback.playing}
                  spoken={isHeld ? spokenSpan(row.spans, playback.time ?? -1) : undefined}
                />
                <ResizeEdges
                  title="Resize transcript card"
                  handlers={(edge) => ({
                    onPointerDown: (press) => board.gestures.grab(row.path, press, edge),
                  })}
                />
              </section>
            );
          })}
        </div>
      )}
    </div>
  );
};
