/*
 * Lists the board's rounds as cards that can be selected, dragged into another order or removed.
 * The drafts and the saved order come from the stores, and dockRoundOrder joins them into the list
 * that is drawn. Cards keep no state of their own: what is done to them goes to the board, and the
 * changed stores draw them again. The moviePath stands for a card throughout, as its key, in the
 * order and in the comparison with the shown round.
 */
import './rounds-window.css';
import type { ReactNode } from 'react';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { DockPanel } from '../../kit/dock-panel.tsx';
import { RemoveButton } from '../../kit/remove-button.tsx';
import { useReordering } from '../../kit/reordering.ts';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { takesSpace } from '../../shared/keyboard.ts';
import { useBoard, useBoardView, useFilm } from '../context.ts';
import { dockRoundOrder } from '../model/round-order.ts';

/**
 * A round without picks still gets the empty span, so its card has an element in the picture's
 * place.
 */
const FirstPicture = ({ picks: [first] }: DraftRound) => {
  if (!first) return <span className="vel-roundpicture" />;
  // The middle of the first pick, to the millisecond: start 1 and dur 0.3333 give 1.16665, kept as
  // 1.167. The same number goes into clipId, so it changes with the moment.
  const at = Math.round((first.start + first.dur / 2) * 1000) / 1000;
  return (
    <span className="vel-roundpicture">
      <PosterTile
        path={first.file}
        clipId={`${first.file}@${at}`}
        at={at}
        rotation={first.rotation}
      />
    </span>
  );
};

const GAP = 6;

interface Props {
  /** Without it none of them is shown. */
  hasMonitor: boolean;
  /** Below them. */
  note: ReactNode;
  onClose: () => void;
}

/** All films that were made from the board; a click goes back to one. */
export const RoundsWindow = ({ hasMonitor, note, onClose }: Props) => {
  const board = useBoard();
  const drafts = useFilm((film) => film.drafts);
  const order = useBoardView((view) => view.roundOrder);
  // The view remembers its round while the monitor is closed; null then leaves every card
  // unmarked.
  const shown = useBoardView((view) => (hasMonitor ? view.dockRound : null));
  const rounds = dockRoundOrder(drafts, order);
  const dragging = useReordering({
    keys: rounds.map(({ moviePath }) => moviePath),
    gap: GAP,
    // Saves the whole order of paths in the view, and leaves it to the reordering whether this can
    // be undone.
    onMove: (roundOrder, undoable) =>
      board.arrange((view) => ({ ...view, roundOrder }), { undoable }),
  });
  return (
    <DockPanel title="Rounds" growing onClose={onClose}>
      <div className="vel-dockroundlist">
        {rounds.length === 0 && <p>No rounds yet</p>}
        {rounds.map((round) => {
          // Selecting the round that is already in the monitor closes it, so the card works as a
          // toggle, which is what aria-pressed tells.
          const select = () => board.rounds.select(round);
          return (
            // biome-ignore lint/a11y/useSemanticElements: it holds a button
            <div
              key={round.moviePath}
              role="button"
              tabIndex={0}
              aria-pressed={round.moviePath === shown}
              className={`vel-dockround ${round.moviePath === shown ? 'is-active' : ''}`}
              onKeyDown={(event) => {
                // Keys pressed on the remove button bubble up to here. Without this line Enter
                // there would also select the round, and preventDefault would keep the button from
                // being clicked.
                if (event.target !== event.currentTarget) return;
                // Clicked before, it leaves Space to the monitor.
                const isPressed = event.key === ' ' && takesSpace(event.target);
                if (event.key !== 'Enter' && !isPressed) return;
                // Space would otherwise scroll the list.
                event.preventDefault();
                select();
              }}
              {...dragging(round.moviePath, select)}
            >
              <FirstPicture {...round} />
              <p>
                <b>Round {round.round}</b>
                {formatMinutesSeconds(round.total)}
                {round.mediaOnly && ' · Recovered video'}
              </p>
              <RemoveButton
                label="Remove this round"
                size="small"
                onRemove={() => board.rounds.remove(round)}
              />
            </div>
          );
        })}
        {note}
      </div>
    </DockPanel>
  );
};
