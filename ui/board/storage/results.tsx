/*
 * Shows the cards of Storage as a tile grid under a heading, with a text when there are none and a
 * menu on right click. `StorageResults` owns the scrolling area and the pressed shot; `TileGrid`
 * asks for a range of places, and `Cards` draws just that slice. Presses are handled once on the
 * area and traced back to a card from the event's target, so the cards need no handlers for
 * selecting or for the menu.
 */
import { type MouseEvent, useCallback, useId, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import { softenColor } from '../../kit/soften-color.ts';
import { Toggle } from '../../kit/toggle.tsx';
import { TileGrid } from '../../media/tiles/tile-grid.tsx';
import { type ChosenShot, pressedAt, ShotMenu } from '../canvas/shot-menu.tsx';
import { useBoard, useShownFilm } from '../context.ts';
import { clipPicture, clipRow } from '../model/shot-picture.ts';
import { STORAGE_TILES } from '../model/storage/grid.ts';
import type { ShownStorage } from '../model/storage/shown.ts';
import { itemOfCard, pressCards } from './card-presses.ts';
import { cardAt } from './lasso.ts';
import { StorageSourceCard } from './source-card.tsx';
import { useCardPlaces } from './use-card-places.ts';
import { useShownStorage, useStorage } from './use-storage.ts';

/**
 * The toggle for used clips is offered only while `isReady` is false. Without a current section,
 * or with an empty label, the heading falls back to the project files.
 */
const Head = () => {
  const id = useId();
  const storage = useStorage();
  const { isReady, current } = useShownStorage();
  const showsUsed = useStore(storage.state, ({ look }) => look.showsUsed);
  return (
    <div className="vel-storagehead">
      <h3>{(current && sectionDisplayLabel(current)) || 'Project files'}</h3>
      {!isReady && (
        <>
          <label htmlFor={id}>Show used clips</label>
          <Toggle id={id} label="Show used clips" on={showsUsed} onChange={storage.showUsed} />
        </>
      )}
    </div>
  );
};

/**
 * Waiting is tested first, so missing or unread footage is given as the reason even when clips are
 * shown.
 */
const whyEmpty = ({ isWaiting, hasClips }: ShownStorage): string => {
  if (isWaiting) return 'Some footage of this film is missing, or still to be read.';
  return hasClips
    ? 'Every clip of this section is on the board.'
    : 'This section has no files to take clips from.';
};

/** Those in sight. */
const Cards = ({ from, to }: { from: number; to: number }) => {
  const board = useBoard();
  const { items, selected, current } = useShownStorage();
  const lasso = useStore(board.storage.state, (state) => state.lasso);
  const film = useShownFilm((shown) => shown);
  const away = useStore(board.offline);
  // A lasso in progress marks cards by its own set, and once it is null the stored selection
  // counts again.
  const chosen = lasso ?? selected;
  // Softened section colours by id. A used item whose section is not among them takes the current
  // section's colour; an unused item gets none.
  const colors = new Map(film.clusters.map(({ id, color }) => [id, softenColor(color)]));
  return items.slice(from, to).map((item) => {
    const picture = clipPicture(film, item.file, item.clip);
    return (
      <StorageSourceCard
        key={item.id}
        item={item}
        {...picture}
        selected={chosen.has(item.id)}
        offline={!picture.path || away.has(picture.path)}
        color={item.usedIn ? (colors.get(item.usedIn) ?? colors.get(current?.id ?? '')) : undefined}
      />
    );
  });
};

export const StorageResults = () => {
  const board = useBoard();
  const { storage, preview } = board;
  const shown = useShownStorage();
  const { hasClips, current, items } = shown;
  const sought = useStore(storage.state, (state) => state.sought);
  const look = useStore(storage.state, (state) => state.look);
  const area = useRef<HTMLDivElement>(null);
  const cards = useRef<HTMLDivElement>(null);
  // Gives the space above and below the grid, passed on as its margins.
  const { above, below } = useCardPlaces(area, shown, { sought, look });
  const [pressed, setPressed] = useState<ChosenShot | null>(null);
  // Keeps one identity between renders, so the menu is not handed a new `onClose` each time.
  const closeMenu = useCallback(() => setPressed(null), []);

  const openMenu = (event: MouseEvent) => {
    const card = cardAt(event.target);
    const item = card && itemOfCard(storage, card);
    // Between cards, or on a card without an item, the event passes on untouched and no menu opens
    // here.
    if (!item) return;
    event.preventDefault();
    preview.leave();
    // A whole file has no clip, so its duration goes in as 0.
    setPressed({
      row: clipRow(item.file, item.clip),
      duration: item.clip?.duration ?? 0,
      ...pressedAt(card, event),
    });
  };
  return (
    <>
      {/* biome-ignore lint/a11y: its cards are buttons */}
      <div
        ref={area}
        className="vel-storageresults"
        data-poster-scroll-root
        data-storage-drop-zone={hasClips ? 'clips' : 'files'}
        data-storage-drop-section={current?.id}
        onPointerDown={(event) => cards.current && pressCards(board, event, cards.current)}
        onContextMenu={openMenu}
      >
        <Head />
        {items.length === 0 && <p className="vel-storageempty">{whyEmpty(shown)}</p>}
        <TileGrid
          ref={cards}
          shape={STORAGE_TILES}
          count={items.length}
          style={{ marginTop: above, marginBottom: below }}
        >
          {(from, to) => <Cards from={from} to={to} />}
        </TileGrid>
      </div>
      {pressed && <ShotMenu shot={pressed} onClose={closeMenu} />}
    </>
  );
};
