import './rounds-window.css';
import { X } from 'lucide-react';
import { type PointerEvent, useRef } from 'react';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { IconButton } from '../../kit/controls.tsx';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { useBoard, useBoardView, useFilm } from '../context.ts';
import { DockPanel } from '../dock-panel.tsx';
import { dockRoundOrder, movedTo } from '../model/round-order.ts';

const FirstPicture = ({ picks: [first] }: DraftRound) => {
  if (!first) return <span className="vel-roundpicture" />;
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

/** A shorter way is a click. */
const DRAG_PX = 5;
const GAP = 6;

interface Drag {
  path: string;
  startY: number;
  /** From the item's top to the pointer. */
  grab: number;
  /** Of the list's first item. */
  top: number;
  pitch: number;
  active: boolean;
}

/** Rounds are put in order by hand; the others make room. */
const useReordering = (rounds: DraftRound[]) => {
  const { arrange } = useBoard();
  const drag = useRef<Drag | null>(null);

  const end = ({ currentTarget }: PointerEvent<HTMLElement>) => {
    currentTarget.style.translate = '';
    currentTarget.classList.remove('is-dragging');
  };

  return ({ moviePath }: DraftRound, select: () => void) => ({
    onPointerDown: ({
      button,
      clientY,
      target,
      currentTarget,
      pointerId,
    }: PointerEvent<HTMLElement>) => {
      if (button !== 0 || (target as Element).closest('button')) return;
      currentTarget.setPointerCapture(pointerId);
      const { top, height } = currentTarget.getBoundingClientRect();
      drag.current = {
        path: moviePath,
        startY: clientY,
        grab: clientY - top,
        top: currentTarget.parentElement?.firstElementChild?.getBoundingClientRect().top ?? top,
        pitch: height + GAP,
        active: false,
      };
    },
    onPointerMove: ({ clientY, currentTarget }: PointerEvent<HTMLElement>) => {
      const { current } = drag;
      if (!current || (!current.active && Math.abs(clientY - current.startY) < DRAG_PX)) return;
      const isFirstMove = !current.active;
      current.active = true;
      currentTarget.classList.add('is-dragging');
      const top = clientY - current.grab - current.top;
      const paths = rounds.map((round) => round.moviePath);
      const target = Math.max(0, Math.min(paths.length - 1, Math.round(top / current.pitch)));
      const from = paths.indexOf(current.path);
      if (from !== target || isFirstMove)
        arrange((view) => ({ ...view, roundOrder: movedTo(paths, from, target) }), {
          undoable: isFirstMove,
        });
      currentTarget.style.translate = `0 ${top - target * current.pitch}px`;
    },
    onPointerUp: end,
    onPointerCancel: (event: PointerEvent<HTMLElement>) => {
      drag.current = null;
      end(event);
    },
    onClick: () => {
      const wasDragged = drag.current?.active;
      drag.current = null;
      if (!wasDragged) select();
    },
  });
};

interface Props {
  /** Without it none of them is shown. */
  hasMonitor: boolean;
  onClose: () => void;
}

/** All films that were made from the board; a click goes back to one. */
export const RoundsWindow = ({ hasMonitor, onClose }: Props) => {
  const board = useBoard();
  const drafts = useFilm((film) => film.drafts);
  const order = useBoardView((view) => view.roundOrder);
  const shown = useBoardView((view) => (hasMonitor ? view.dockRound : null));
  const rounds = dockRoundOrder(drafts, order);
  const dragging = useReordering(rounds);
  return (
    <DockPanel title="Rounds" growing onClose={onClose}>
      <div className="vel-dockroundlist">
        {rounds.map((round) => {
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
                if (event.target !== event.currentTarget) return;
                if (event.key !== 'Enter' && event.key !== ' ') return;
                event.preventDefault();
                select();
              }}
              {...dragging(round, select)}
            >
              <FirstPicture {...round} />
              <p>
                <b>Round {round.round}</b>
                {formatMinutesSeconds(round.total)}
                {round.mediaOnly && ' · Recovered video'}
              </p>
              <IconButton
                label="Remove this round"
                size="small"
                onClick={(event) => {
                  event.stopPropagation();
                  board.rounds.remove(round);
                }}
              >
                <X aria-hidden="true" />
              </IconButton>
            </div>
          );
        })}
      </div>
    </DockPanel>
  );
};
