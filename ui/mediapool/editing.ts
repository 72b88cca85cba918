import { haveSameLength } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { MIN_SONG_CLIP_SECONDS } from './model/song-clip.ts';
import { changeFilm, noteOpenProject, useMediaPool } from './project.ts';
import { songMembers, songOf, TRACKS, type Track } from './songs.ts';

/** Notes the length of a song's file, which is used to its end until it is trimmed. */
export const learnSongLength = (path: string, duration: number): void => {
  const { film } = useMediaPool.getState();
  const isNews = (track: Track) => {
    const song = songOf(film, track);
    return song.path === path && !song.duration;
  };
  const tracks = ([1, 2] as const).filter(isNews);
  if (!(duration > 0) || tracks.length === 0) return;
  const known = Object.assign(
    {},
    ...tracks.map((track) => {
      const { trimEnd } = songOf(film, track);
      return songMembers(track, { duration, trimEnd: trimEnd || duration });
    }),
  );
  changeFilm(known);
};

/** The length of a song's file; 0 when it cannot be read. */
const lengthOf = async (path: string): Promise<number> => {
  const duration = await desktopBridge()
    ?.getVideoDuration(path)
    .catch(() => null);
  return duration ?? 0;
};

/** What is heard of a song that was exported anew to the file that the film has: as much as before, or to its end. */
const renewSongLength = (path: string, duration: number): void => {
  const { film } = useMediaPool.getState();
  for (const track of TRACKS) {
    const song = songOf(film, track);
    if (song.path !== path || haveSameLength(song.duration ?? 0, duration) !== false) continue;
    const isWhole = !song.trimEnd || haveSameLength(song.trimEnd, song.duration ?? 0);
    const trimEnd = isWhole ? duration : Math.min(song.trimEnd ?? duration, duration);
    const trimStart = song.trimStart < trimEnd - MIN_SONG_CLIP_SECONDS ? song.trimStart : 0;
    changeFilm(songMembers(track, { duration, trimStart, trimEnd }));
  }
};

/** As their files are now: a project may not tell how long its songs are, or tell it of earlier ones. */
export const learnSongLengths = async (): Promise<void> => {
  const { film } = useMediaPool.getState();
  const paths = new Set(TRACKS.flatMap((track) => songOf(film, track).path ?? []));
  await Promise.all(
    [...paths].map(async (path) => {
      const duration = await lengthOf(path);
      learnSongLength(path, duration);
      renewSongLength(path, duration);
    }),
  );
};

/** A song that takes a track is used from its beginning to its end, the second after the first. */
export const chooseSong = async (track: Track, path: string | null): Promise<void> => {
  const fresh = { trimStart: 0, trimEnd: null, startTime: 0, duration: null };
  changeFilm({
    ...songMembers(track, { path, enabled: Boolean(path), ...fresh }),
    songsPlaced: false,
  });
  if (path) learnSongLength(path, await lengthOf(path));
};

/** Asks for a song. Another project may be open once one is chosen. */
export const browseSong = async (track: Track): Promise<void> => {
  const isStillOpen = noteOpenProject();
  const path = await desktopBridge()?.selectFile();
  if (path && isStillOpen()) await chooseSong(track, path);
};
