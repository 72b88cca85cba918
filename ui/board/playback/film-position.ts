import type { FilmStore } from '../../film/saving.ts';
import type { FilmPlayer } from '../../media/playing/film-player.ts';
import type { BoardChanges } from '../changes.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import {
  cutForPick,
  entryAtTime,
  pickForCut,
  roundPlaybackEntries,
} from '../model/round-playback.ts';
import type { ShownFilmStore } from '../shown-film.ts';
import type { Story } from './story.ts';

/** Where in the film the monitor is, told by the shots on the board. */
export interface FilmPosition {
  shot(): FilmEntry | null;
  /** Shows where the film has a shot; a round without it stays where it is. */
  seek(shot: FilmEntry): void;
}

/** Into the shot, so that no rounding shows the one before. */
const INSIDE = 0.02;

interface Parts {
  film: FilmStore;
  view: BoardChanges['view'];
  shown: ShownFilmStore;
  monitor: FilmPlayer;
  story: Pick<Story, 'film'>;
}

export const createFilmPosition = ({ film, view, shown, monitor, story }: Parts): FilmPosition => {
  const roundPicks = () => {
    const { dockRound } = view.getState();
    const round = film.getState().drafts.find(({ moviePath }) => moviePath === dockRound);
    return round && roundPlaybackEntries(round);
  };

  const storyShot = (): FilmEntry | null => {
    if (!monitor.playback.getState().playing) return null;
    const { slots, song } = story.film();
    const clock = monitor.time() - (song?.trimStart ?? 0);
    return slots.find(({ start, end }) => clock >= start && clock < end)?.shot ?? null;
  };

  /** Heard to its end, a film stands at its last shot. */
  const isOver = () => {
    const { current, duration, playing } = monitor.playback.getState();
    return !playing && duration > 0 && current >= duration;
  };

  return {
    shot: () => {
      const picks = roundPicks();
      if (!picks) return storyShot();
      const pick = entryAtTime(picks, monitor.time()) ?? (isOver() && picks.at(-1));
      return pick ? cutForPick(picks, pick, shown.getState().entries) : null;
    },
    seek: (shot) => {
      const picks = roundPicks();
      const pick = picks && pickForCut(picks, shot, shown.getState().entries);
      if (pick) monitor.seek(pick.playbackStart + INSIDE);
    },
  };
};
