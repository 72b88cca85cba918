/*
 * Moves the start of untrimmed songs past their opening silence. Each look at the list asks the
 * desktop bridge about files not asked about yet, and the answer goes out through `change`, which
 * the caller must use to store the songs. Nothing is trimmed while there is a review or the film
 * is on its way.
 */
import type { FlowState } from '../../../common/films/flow.ts';
import type { Song } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { isOnItsWay } from '../../film/making.ts';
import type { FilmStore } from '../../film/saving.ts';
import { songFileKey } from '../../media/playing/model/song-file.ts';

const SHORTEST_SILENCE = 0.12;
/** So much of a song stays at least. */
const SHORTEST_REST = 0.5;

/** A song that begins with silence begins with its first sound in the film. */
export const followLeadingSilence = (
  film: FilmStore,
  change: (songs: Song[]) => void,
): (() => void) => {
  const asked = new Set<string>();
  let isFollowing = true;

  // A missing bridge or a failed detection counts as no silence.
  const trim = async (path: string): Promise<void> => {
    const silence =
      (await desktopBridge()
        ?.detectSongLeadingSilence(path)
        .catch(() => 0)) ?? 0;
    // Detection takes time, so the state is read anew and the conditions are checked again.
    const { songs, review } = film.getState();
    if (!isFollowing || review || isOnItsWay(film.getState())) return;
    // An unknown length, 0, does not prevent the trim; a song of 10 s takes a silence below 9.5 s.
    const canStart = ({ duration }: Song) => !duration || silence < duration - SHORTEST_REST;
    const fits = (song: Song) => song.path === path && !(song.trimStart > 0) && canStart(song);
    if (silence < SHORTEST_SILENCE || !songs.some(fits)) return;
    change(songs.map((song) => (fits(song) ? { ...song, trimStart: silence } : song)));
  };

  const look = ({ songs, review }: FlowState): void => {
    if (review) return;
    for (const song of songs) {
      const key = songFileKey(song);
      if (!song.path || song.trimStart > 0 || asked.has(key)) continue;
      // Noted before the answer, so the change that a trim causes does not ask again, and a start
      // set back to 0 stays.
      asked.add(key);
      void trim(song.path);
    }
  };

  look(film.getState());
  const stop = film.subscribe((state, before) => {
    if (state.songs !== before.songs) look(state);
  });
  return () => {
    isFollowing = false;
    stop();
  };
};
