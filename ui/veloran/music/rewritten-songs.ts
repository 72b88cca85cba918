import type { Song } from '../../../common/films/songs.ts';
import { createSingleFlight } from '../../../common/single-flight.ts';
import { desktopBridge } from '../../bridge.ts';
import { isOnItsWay } from '../../film/making.ts';
import { withDuration, withSongRewritten } from '../../film/model/song-list.ts';
import type { FilmStore } from '../../film/saving.ts';
import { isSameStamp, settledStamp, stampOf } from '../../media/file-stamp.ts';
import { findReplaced } from '../../media/offline-files.ts';
import { mapSame } from '../../shared/keep-identity.ts';

/** A song may be exported anew to the file that the film has: the film then follows its new music. */
export interface RewrittenSongs {
  /** Has taken in every song file as it lies on the disk now. */
  take(): Promise<void>;
  /** Looks when the film opens, when songs are chosen, and whenever the user comes back to the window. */
  follow(): () => void;
}

const lengthOf = async (path: string): Promise<number> =>
  (await desktopBridge()?.probeDurations([path]))?.durationsByPath[path] ?? 0;

export const createRewrittenSongs = (
  film: FilmStore,
  changeSongs: (songs: Song[]) => void,
): RewrittenSongs => {
  const looks = createSingleFlight<void>();

  const takeFile = async (path: string): Promise<void> => {
    const isOf = (song: Song) => song.path === path;
    const stamp = await stampOf(path);
    if (!stamp?.size) return;
    // What was heard in a song of an earlier version's film holds for the file that is there.
    film.setState(({ songs }) => ({
      songs: mapSame(songs, (song) => (isOf(song) && !song.file ? { ...song, file: stamp } : song)),
    }));
    // One that was away as it was chosen has no length yet, and no place in a film without it.
    if (film.getState().songs.some((song) => isOf(song) && song.duration === 0)) {
      const length = await lengthOf(path).catch(() => 0);
      const { songs } = film.getState();
      const known = withDuration(songs, path, length);
      if (known !== songs) changeSongs(known);
    }
    const isOld = ({ file }: Song) => file !== undefined && !isSameStamp(file, stamp);
    if (!film.getState().songs.some((song) => isOf(song) && isOld(song))) return;
    const file = await settledStamp(path, stamp);
    const duration = file && (await lengthOf(path).catch(() => 0));
    const { songs } = film.getState();
    // What is on its way is cut to the old music: the film follows the new one on its board.
    if (file && duration && songs.some(isOf) && !isOnItsWay(film.getState()))
      changeSongs(withSongRewritten(songs, path, { file, duration }));
  };

  const take = async (): Promise<void> => {
    // Beside another wedding's clips lies its song, perhaps under the same name.
    if ((await findReplaced(film.getState().files)).size > 0) return;
    const paths = film.getState().songs.map(({ path }) => path);
    await Promise.all(paths.filter(Boolean).map((path) => looks.run(path, () => takeFile(path))));
  };

  return {
    take,
    follow: () => {
      const look = () => void take();
      look();
      window.addEventListener('focus', look);
      const stop = film.subscribe(({ songs }, before) => {
        // An earlier step, or an older round, brings them back as they were read then.
        const isKnown = ({ file }: Song) =>
          file !== undefined && before.songs.some((song) => song.file === file);
        if (songs !== before.songs && !songs.every(isKnown)) look();
      });
      return () => {
        window.removeEventListener('focus', look);
        stop();
      };
    },
  };
};
