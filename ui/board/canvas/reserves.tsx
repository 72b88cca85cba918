/*
 * Puts a button with the number of reserves below a section's film, and while it is open a grid of
 * their tiles under an arrow. Which section is open lives in the board's view, so it is undone
 * with the rest of the arrangement; only the shot whose menu is open is kept here. Clicks and
 * right clicks are caught on the grid, and find() leads from the pressed element back to its
 * reserve.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type MouseEvent, useCallback, useState } from 'react';
import { useStore } from 'zustand';
import { useBoard, useBoardView, useShownFilm } from '../context.ts';
import { isOnShotMark } from '../feedback/shot-mark.tsx';
import { sectionReserves } from '../model/section-reserves.ts';
import { shotFeedbackKey } from '../model/shot-feedback-pair.ts';
import { rowPicture } from '../model/shot-picture.ts';
import { transferKeyOf } from './animate-tiles.ts';
import { Arriving } from './arriving.tsx';
import { Link } from './link.tsx';
import { type ChosenShot, pressedAt, ShotMenu } from './shot-menu.tsx';
import { ShotTile } from './shot-tile.tsx';
import { useSteadySize } from './use-steady-size.ts';

/** From the film's last row to the reserves. */
const BELOW = 140;
const WINDOW_SECONDS = 2;

/** What a section has beside its film, below it. */
export const Reserves = ({ sectionId, x, y }: { sectionId: string; x: number; y: number }) => {
  const { arrange, offline, clips, colors, storage, marks } = useBoard();
  // The view holds a single section id, so opening one section's reserves closes those of another.
  const isOpen = useBoardView((view) => view.reservesOpen === sectionId);
  const reserveOrder = useBoardView((view) => view.reserveOrder);
  const film = useShownFilm((shown) => shown);
  const away = useStore(offline);
  const disliked = useStore(marks.marked);
  const { source, entries } = film;
  // Worked out while closed too, because the button shows their number.
  const reserves = sectionReserves(source, entries, sectionId, reserveOrder);
  // A window of 0 seconds falls back to the default as well as a missing one.
  const span = source.review?.selector?.window_seconds || WINDOW_SECONDS;
  const Caret = isOpen ? ChevronDown : ChevronRight;
  const steady = useSteadySize();
  // Opening and closing both drop the order, so it lasts only as long as the reserves stay open.
  const toggle = () =>
    arrange((view) => ({ ...view, reservesOpen: isOpen ? null : sectionId, reserveOrder: [] }));
  const [chosen, setChosen] = useState<ChosenShot | null>(null);
  // Kept the same between renders: the menu's effect depends on it, and a new function each time
  // would run that effect again and move the focus back to the first button.
  const closeMenu = useCallback(() => setChosen(null), []);
  const find = (target: EventTarget) => {
    const tile = (target as Element).closest<HTMLElement>('.vel-boardtile');
    // Undoes the drag name given to the tile below: "reserve:7" becomes "7", which is compared
    // with the rank as text. Beside the tiles the id is empty and no reserve matches.
    const id = tile?.dataset.dragName?.split(':')[1] ?? '';
    return { tile, id, reserve: reserves.find(({ rank }) => String(rank) === id) };
  };
  const openMenu = (event: MouseEvent) => {
    const { tile, reserve } = find(event.target);
    if (!tile || !reserve) return;
    // Reached only on a reserve's tile, so elsewhere in the grid the browser's own menu still
    // opens.
    event.preventDefault();
    setChosen({ row: reserve.row, duration: span, ...pressedAt(tile, event) });
  };
  const press = ({ target }: MouseEvent) => {
    const { id, reserve } = find(target);
    const item = { kind: 'reserves' as const, id, sectionId };
    // Mark and cross lie inside the tile, so both are tested before the press counts as one on the
    // shot, which would add it to the film. While a shot is being coloured such a press does
    // nothing.
    if (isOnShotMark(target)) {
      if (reserve) marks.toggle({ ...reserve, sectionId, primaryRank: reserve.forPrimary });
    } else if ((target as Element).closest('.vel-tilex')) {
      if (clips.sendToStorage([item])) storage.reveal(sectionId);
    } else if (!colors.shot()) clips.addToFilm(item);
  };
  return (
    <>
      <button
        ref={steady}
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
          {/* biome-ignore lint/a11y: its tiles are buttons */}
          <div
            className="vel-reservesgrid"
            style={{ left: x, top: y + BELOW }}
            onClick={press}
            onContextMenu={openMenu}
          >
            {reserves.length === 0 && <p ref={steady}>Drag shots from Storage</p>}
            <Arriving>
              {reserves.map(({ row, rank }) => {
                // A missing or negative start counts as 0, and each reserve is shown for the same
                // span, whatever its row says.
                const picture = rowPicture(film, row, { start: Math.max(0, row.start ?? 0), span });
                return (
                  <ShotTile
                    key={rank}
                    {...picture}
                    disliked={disliked.has(shotFeedbackKey(row, disliked))}
                    offline={!picture.path || away.has(picture.path)}
                    dragName={`reserve:${rank}`}
                    transferKey={transferKeyOf(picture.path, row)}
                    removal="Move to Storage"
                  />
                );
              })}
            </Arriving>
          </div>
          {chosen && <ShotMenu shot={chosen} onClose={closeMenu} />}
        </>
      )}
    </>
  );
};
