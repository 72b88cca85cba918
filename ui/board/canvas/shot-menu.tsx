import { Gauge, Palette, RotateCw } from 'lucide-react';
import { type MouseEvent, useEffect, useRef } from 'react';
import type { BoardRow } from '../../../common/films/review.ts';
import { pressInMenu } from '../../kit/menu.tsx';
import { useBoard, useShownFilm } from '../context.ts';
import { setShotSpeed } from '../edits/set-shot-speed.ts';
import { speedForShot } from '../model/clip-speed.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { sourceOfRow } from '../model/shot-picture.ts';
import { shotSettingsKey, speedOverride } from '../model/shot-settings.ts';
import { turnShot } from '../turn-shot.ts';

export interface ChosenShot {
  row: BoardRow;
  /** Seconds of the film. */
  duration: number;
  /** In the film; only there it is coloured. */
  entry?: FilmEntry;
  tile: HTMLElement;
  /** Where the tile was pressed, as shares of its size. */
  x: number;
  y: number;
  /** The button is still down. */
  isHeld: boolean;
}

const WIDTH = 130;
const HEIGHT = 104;

/** Where on its tile a shot was pressed. */
export const pressedAt = (tile: HTMLElement, { clientX, clientY, buttons }: MouseEvent) => {
  const { left, top, width, height } = tile.getBoundingClientRect();
  return {
    tile,
    x: (clientX - left) / width,
    y: (clientY - top) / height,
    isHeld: buttons !== 0,
  };
};

/** Keeps the menu where its tile was pressed; both go together. */
const followTile = (menu: HTMLElement, { tile, x, y }: ChosenShot, onGone: () => void) => {
  // The tile may lie in another window.
  const view = tile.ownerDocument.defaultView as Window;
  let request = 0;
  const place = () => {
    if (!tile.isConnected) return onGone();
    const { left, top, width, height } = tile.getBoundingClientRect();
    const within = (at: number, most: number) => Math.min(Math.max(0, at), most);
    menu.style.left = `${within(left + width * x, view.innerWidth - WIDTH)}px`;
    menu.style.top = `${within(top + height * y, view.innerHeight - HEIGHT)}px`;
    request = requestAnimationFrame(place);
  };
  place();
  return () => cancelAnimationFrame(request);
};

/** What can be set for one shot. */
export const ShotMenu = ({ shot, onClose }: { shot: ChosenShot; onClose: () => void }) => {
  const board = useBoard();
  const { edit, colors } = board;
  const source = useShownFilm((film) => film.source);
  const menu = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const element = menu.current as HTMLDivElement;
    element.showPopover();
    element.querySelector('button')?.focus();
    const view = element.ownerDocument.defaultView as Window;
    view.addEventListener('blur', onClose);
    const stop = followTile(element, shot, onClose);
    // Let go outside of the menu, the button that opened it would close it again.
    const stay = () => element.matches(':popover-open') || element.showPopover();
    if (shot.isHeld) view.addEventListener('pointerup', stay, { once: true, capture: true });
    return () => {
      view.removeEventListener('pointerup', stay, { capture: true });
      view.removeEventListener('blur', onClose);
      stop();
    };
  }, [shot, onClose]);

  const { row, duration, entry } = shot;
  const file = sourceOfRow(source, row);
  const key = shotSettingsKey(file, row);
  const speedAt = (requestedSpeed: number | null) =>
    speedForShot(source, { duration, path: file.path, row, requestedSpeed });
  const offered = speedAt(speedOverride(source.edits, key)) < 1 ? 1 : 0.5;
  /** Closed first, the menu gives the focus back to its tile. */
  const choose = (act: () => void) => {
    menu.current?.hidePopover();
    act();
  };
  return (
    <div
      ref={menu}
      popover="auto"
      className="ui-menu vel-shotmenu"
      role="menu"
      aria-label="Shot actions"
      onKeyDown={pressInMenu}
      onToggle={({ newState }) => newState === 'closed' && onClose()}
    >
      <button type="button" role="menuitem" onClick={() => choose(() => void turnShot(board, row))}>
        <RotateCw aria-hidden="true" />
        Rotate 90°
      </button>
      <button
        type="button"
        role="menuitem"
        disabled={offered === 0.5 && speedAt(0.5) !== 0.5}
        onClick={() => choose(() => edit(setShotSpeed(key, offered)))}
      >
        <Gauge aria-hidden="true" />
        Speed {offered * 100}%
      </button>
      {entry && (
        <button type="button" role="menuitem" onClick={() => choose(() => colors.open(entry))}>
          <Palette aria-hidden="true" />
          Color
        </button>
      )}
    </div>
  );
};
