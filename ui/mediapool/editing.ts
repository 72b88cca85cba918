import { desktopBridge } from '../bridge.ts';
import { changeFilm, useMediaPool } from './project.ts';
import { SONG_MEMBERS, type Track } from './songs.ts';

/** What the media pool's editor changes of the open project, beside its clips. */

interface SongChange {
  path?: string | null;
  enabled?: boolean;
  /** Seconds, here and below. */
  trimStart?: number;
  trimEnd?: number | null;
  duration?: number | null;
  startTime?: number;
  fadeIn?: number;
  fadeOut?: number;
}

export const changeSong = (track: Track, change: SongChange): void => {
  const members = SONG_MEMBERS[track];
  const known = Object.entries(change).filter(([, value]) => value !== undefined);
  changeFilm(
    Object.fromEntries(known.map(([name, value]) => [members[name as keyof SongChange], value])),
  );
};

/** A song that takes a track is used from its beginning to its end. */
export const chooseSong = async (track: Track, path: string | null): Promise<void> => {
  changeSong(track, {
    path,
    enabled: Boolean(path),
    trimStart: 0,
    trimEnd: null,
    startTime: 0,
    duration: null,
  });
  const duration =
    path &&
    (await desktopBridge()
      ?.getVideoDuration(path)
      .catch(() => null));
  const isStillChosen = useMediaPool.getState().film[SONG_MEMBERS[track].path] === path;
  if (duration && duration > 0 && isStillChosen) changeSong(track, { duration, trimEnd: duration });
};
