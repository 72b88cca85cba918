import {
  type MouseEvent,
  type PointerEvent,
  useCallback,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { useStore } from 'zustand';
import { softenColor } from '../../kit/soften-color.ts';
import { Toggle } from '../../kit/toggle.tsx';
import { sectionDisplayLabel } from '../../veloran/model/sections.ts';
import { shake } from '../canvas/animate-tiles.ts';
import { type ChosenShot, pressedAt, ShotMenu } from '../canvas/shot-menu.tsx';
import { dragFromStorage } from '../drag/storage-drag.ts';
import { clipPicture, clipRow } from '../model/shot-picture.ts';
import {
  cardsWithin,
  cardTop,
  gridHeight,
  type StorageGrid,
  storageColumns,
  storageGrid,
} from '../model/storage/grid.ts';
import { useBoard, useShownFilm } from '../use-board.ts';
import { cardAt, cardBeside, startLasso } from './lasso.ts';
import { StorageSourceCard } from './source-card.tsx';
import { useShownStorage, useStorage } from './use-storage.ts';

/** Above and below what is in sight, so that no scrolling shows an empty row. */
const AHEAD_PX = 240;
const PADDING = 12;
const HEADING = 28;

interface Sight {
  width: number;
  height: number;
  /** How far it is scrolled. */
  top: number;
}

/** The size of the scrolled area, and the stretch of it that is drawn. */
const useSight = () => {
  const area = useRef<HTMLDivElement>(null);
  const [sight, setSight] = useState<Sight & { inner: number }>({
    ...{ width: 0, height: 0, top: 0, inner: 0 },
  });
  useLayoutEffect(() => {
    const element = area.current as HTMLDivElement;
    const look = () =>
      setSight((last) => {
        const { offsetWidth: width, clientHeight: height, scrollTop } = element;
        // Small steps change nothing that is drawn.
        const top = Math.floor(scrollTop / AHEAD_PX) * AHEAD_PX;
        const inner = element.lastElementChild?.clientWidth ?? 0;
        const isSame = last.width === width && last.height === height && last.top === top;
        return isSame && last.inner === inner ? last : { width, height, top, inner };
      });
    // It tells the first size too, in a task after that in which the panel appeared.
    const { ResizeObserver: Observer } = element.ownerDocument.defaultView as typeof globalThis &
      Window;
    const observer = new Observer(look);
    observer.observe(element);
    element.addEventListener('scroll', look, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', look);
    };
  }, []);
  return { area, sight };
};

/** Blank space around the cards that lets any of them lie in the middle. */
const spaceAround = (grid: StorageGrid, count: number, index: number, height: number) => {
  const centre = cardTop(grid, index) + grid.height / 2;
  const half = (height - HEADING - 2 * PADDING) / 2;
  return {
    above: Math.max(0, half - centre),
    below: Math.max(0, half - (gridHeight(grid, count) - centre)),
  };
};

export const StorageResults = () => {
  const board = useBoard();
  const storage = useStorage();
  const { hasClips, isReady, current, items, selected } = useShownStorage();
  const { lasso, sought, showsUsed } = useStore(storage.state);
  const film = useShownFilm((shown) => shown);
  const away = useStore(board.offline);
  const { area, sight } = useSight();
  const cards = useRef<HTMLDivElement>(null);
  const [pressed, setPressed] = useState<ChosenShot | null>(null);
  const closeMenu = useCallback(() => setPressed(null), []);
  const tops = useRef(new Map<string, number>());

  const grid = storageGrid(storageColumns(sight.width), sight.inner);
  const soughtIndex = sought ? items.findIndex(({ id }) => id === sought.id) : -1;
  const space =
    sought?.centred && soughtIndex >= 0
      ? spaceAround(grid, items.length, soughtIndex, sight.height)
      : { above: 0, below: 0 };
  const from = sight.top - HEADING - space.above;
  const { first, end } = cardsWithin(grid, items.length, [
    from - AHEAD_PX,
    from + sight.height + 2 * AHEAD_PX,
  ]);

  // Each section is where it was left; its files are another list.
  const place = `${hasClips} ${current?.id}`;
  useLayoutEffect(() => {
    const element = area.current as HTMLDivElement;
    const known = tops.current;
    if (known.size > 0) element.scrollTop = known.get(place) ?? 0;
    const note = () => known.set(place, element.scrollTop);
    element.addEventListener('scroll', note, { passive: true });
    return () => element.removeEventListener('scroll', note);
  }, [place, area]);

  // Once for each clip that is sought, as soon as the panel has its size.
  const found = useRef<typeof sought>(null);
  useLayoutEffect(() => {
    if (found.current === sought || sight.inner <= 0) return;
    found.current = sought;
    if (!sought || soughtIndex < 0) return;
    const element = area.current as HTMLDivElement;
    const top = PADDING + HEADING + space.above + cardTop(grid, soughtIndex);
    const bottom = top + grid.height;
    if (sought.centred) element.scrollTop = (top + bottom - element.clientHeight) / 2;
    else if (top < element.scrollTop) element.scrollTop = top - PADDING;
    else if (bottom > element.scrollTop + element.clientHeight)
      element.scrollTop = bottom + PADDING - element.clientHeight;
  });

  const press = (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return;
    const card = cardAt(event.target) ?? cardBeside(event.nativeEvent, area.current) ?? null;
    const item = card && items.find(({ id }) => id === card.dataset.storageSelectionId);
    const isOnCard = card?.contains(event.target as Node) ?? false;
    if (card && item?.clip && item.isFree && !event.shiftKey) {
      if (isOnCard || selected.has(item.id)) dragFromStorage(board, event.nativeEvent, card);
    } else if (card && isOnCard) {
      if (hasClips && !event.shiftKey) shake(card);
    } else if (cards.current && !(event.target as Element).closest('button'))
      startLasso(storage, event.nativeEvent, {
        ...{ area: event.currentTarget, cards: cards.current, grid, items },
        kept: event.shiftKey ? [...selected] : [],
      });
  };

  const click = (event: MouseEvent) => {
    const card = cardAt(event.target);
    if (card) storage.press(card.dataset.storageSelectionId ?? '', { isRange: event.shiftKey });
    else if (!(event.target as Element).closest('button') && !event.shiftKey) storage.select([]);
  };

  const openMenu = (event: MouseEvent) => {
    const tile = cardAt(event.target);
    const item = items.find(({ id }) => id === tile?.dataset.storageSelectionId);
    if (!tile || !item) return;
    event.preventDefault();
    board.preview.leave();
    setPressed({
      row: clipRow(item.file, item.clip),
      duration: item.clip?.duration ?? 0,
      ...pressedAt(tile, event),
    });
  };

  const chosen = lasso ?? selected;
  const colors = new Map(film.clusters.map(({ id, color }) => [id, softenColor(color)]));
  return (
    <>
      {/* biome-ignore lint/a11y: its cards are buttons */}
      <div
        ref={area}
        className="vel-storageresults"
        data-poster-scroll-root
        data-storage-drop-zone={hasClips ? 'clips' : 'files'}
        data-storage-drop-section={current?.id}
        onPointerDown={press}
        onClick={click}
        onContextMenu={openMenu}
      >
        <div className="vel-storagehead">
          <h3>{(current && sectionDisplayLabel(current)) || 'Project files'}</h3>
          {!isReady && (
            <>
              <span aria-hidden="true">Show used clips</span>
              <Toggle label="Show used clips" on={showsUsed} onChange={storage.showUsed} />
            </>
          )}
        </div>
        {items.length === 0 && (
          <p className="vel-storageempty">
            {hasClips
              ? 'Every clip of this section is on the board.'
              : 'This section has no files to take clips from.'}
          </p>
        )}
        <div
          ref={cards}
          className="vel-broll-source-grid"
          style={
            {
              '--storage-columns': grid.columns,
              height: gridHeight(grid, items.length),
              marginTop: space.above,
              marginBottom: space.below,
              paddingTop: cardTop(grid, first),
            } as object
          }
        >
          {items.slice(first, end).map((item) => {
            const picture = clipPicture(film, item.file, item.clip);
            return (
              <StorageSourceCard
                key={item.id}
                item={item}
                {...picture}
                selected={chosen.has(item.id)}
                offline={!picture.path || away.has(picture.path)}
                color={item.usedIn ? colors.get(item.usedIn) : undefined}
              />
            );
          })}
        </div>
      </div>
      {pressed && <ShotMenu shot={pressed} onClose={closeMenu} />}
    </>
  );
};
