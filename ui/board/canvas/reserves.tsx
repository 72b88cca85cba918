import { ChevronDown, ChevronRight } from 'lucide-react';
import { sectionReserves } from '../model/section-reserves.ts';
import { useBoard, useBoardView, useShownFilm } from '../use-board.ts';
import { useTileSource } from './film-grid.tsx';
import { Link } from './link.tsx';
import { ShotTile } from './shot-tile.tsx';

/** From the film's last row to the reserves. */
const BELOW = 140;
const WINDOW_SECONDS = 2;

/** What a section has beside its film, below it. */
export const Reserves = ({ sectionId, x, y }: { sectionId: string; x: number; y: number }) => {
  const { arrange } = useBoard();
  const isOpen = useBoardView((view) => view.reservesOpen === sectionId);
  const reserveOrder = useBoardView((view) => view.reserveOrder);
  const { source, entries } = useShownFilm((film) => film);
  const sourceOf = useTileSource();
  const reserves = sectionReserves(source, entries, sectionId, reserveOrder);
  const span = source.review?.selector?.window_seconds || WINDOW_SECONDS;
  const Caret = isOpen ? ChevronDown : ChevronRight;
  const toggle = () =>
    arrange((view) => ({ ...view, reservesOpen: isOpen ? null : sectionId, reserveOrder: [] }));
  return (
    <>
      <button
        type="button"
        className="vel-shelfchevron"
        style={{ left: x, top: y + 4 }}
        title="Reserves for this section"
        aria-expanded={isOpen}
        onClick={toggle}
      >
        <Caret aria-hidden="true" />
        <span>Reserves · {reserves.length}</span>
      </button>
      {isOpen && (
        <>
          <Link from={{ x, y: y + 26 }} to={{ x, y: y + BELOW - 12 }} />
          <div className="vel-reservesgrid" style={{ left: x, top: y + BELOW }}>
            {reserves.length === 0 && 'Drag shots from Storage'}
            {reserves.map(({ row, rank }) => (
              <ShotTile
                key={rank}
                {...sourceOf(row)}
                start={Math.max(0, row.start ?? 0)}
                span={span}
                dragName={`reserve:${rank}`}
              />
            ))}
          </div>
        </>
      )}
    </>
  );
};
