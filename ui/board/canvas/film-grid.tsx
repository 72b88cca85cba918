/*
 * Shows a section's shots as tiles, followed by an empty place for each slot of the section that
 * has no shot yet. The tiles carry their shot's name and slot as data attributes, and one click
 * handler on the grid reads them back to learn what was pressed. A press is offered to the
 * feedback mark, the open colours, storage and the replacement in that order, until one of them
 * takes it.
 */
import type { MouseEvent } from 'react';
import { useStore } from 'zustand';
import { slotSection } from '../../film/model/song-contract.ts';
import type { Place } from '../../shared/place.ts';
import { useBoard, useBoardView, useShownFilm } from '../context.ts';
import { isOnShotMark } from '../feedback/shot-mark.tsx';
import type { FilmEntry } from '../model/film-entries.ts';
import { shotFeedbackKey } from '../model/shot-feedback-pair.ts';
import { cutPicture } from '../model/shot-picture.ts';
import { fillsCut } from '../model/shot-timing.ts';
import { shake, transferKeyOf } from './animate-tiles.ts';
import { ShotTile } from './shot-tile.tsx';

interface Props {
  sectionId: string;
  shots: FilmEntry[];
  place: Place;
}

export const FilmGrid = ({ sectionId, shots, place }: Props) => {
  const film = useShownFilm((shown) => shown);
  const { offline, colors, clips, storage, marks } = useBoard();
  const marked = useBoardView((view) => view.replaceTarget);
  const away = useStore(offline);
  const disliked = useStore(marks.marked);
  const { shotColors } = film.source.edits;
  const places = film.slots.filter((slot) => slotSection(slot) === sectionId);
  // Shots and slots are matched by count alone: with 5 slots and 3 shots the last 2 stay free, and
  // with more shots than slots none do.
  const free = places.slice(shots.length);

  const press = ({ target, currentTarget: grid }: MouseEvent) => {
    const tile = (target as Element).closest<HTMLElement>('[data-film-key]');
    const shot = shots.find(({ name }) => name === tile?.dataset.filmKey);
    if (!tile || !shot) return;
    // The mark lies inside the tile, so it is tested before the press counts for the shot. The raw
    // row goes along because the tile's disliked state is looked up by it too.
    if (isOnShotMark(target)) return marks.toggle({ ...shot, row: shot.rawRow });
    if (colors.shot()) return colors.open(shot);
    if (storage.mark(shot)) return;
    if (!clips.replace(shot.name)) return shake(tile);
    // The shot's tile is gone, and the next press goes on from the new one.
    queueMicrotask(() => {
      // Tiles are keyed by shot name, so the replacement is a new element; the slot is what it
      // shares with the old one.
      const next = grid.querySelector<HTMLElement>(`[data-film-slot="${tile.dataset.filmSlot}"]`);
      next?.focus({ preventScroll: true });
    });
  };

  return (
    // biome-ignore lint/a11y: its tiles are buttons
    <div
      className="vel-clustergrid"
      data-film-missing={free.length}
      style={{ left: place.x, top: place.y }}
      onClick={press}
    >
      {shots.map((shot) => {
        const picture = cutPicture(film, shot);
        return (
          <ShotTile
            key={shot.name}
            {...picture}
            offline={!picture.path || away.has(picture.path)}
            short={!fillsCut(film.source, shot)}
            excluded={shot.excluded}
            disliked={disliked.has(shotFeedbackKey(shot.rawRow, disliked))}
            marked={shot.name === marked}
            grade={picture.settingsKey ? shotColors?.[picture.settingsKey] : null}
            filmKey={shot.name}
            filmSlot={`${shot.sectionId}:${shot.slotIndex}`}
            dragName={shot.name}
            transferKey={transferKeyOf(picture.path, shot.rawRow)}
          />
        );
      })}
      {free.map(({ start }) => (
        <span key={start} className="vel-missingshot" title="Drop a shot here" />
      ))}
    </div>
  );
};
