import type { StudioExportSong } from '../../common/bridge/studio.ts';
import type { EditorSongLane } from '../../common/films/editor-clips.ts';
import type { Song as MixedSong } from '../../common/films/songs.ts';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import type { StudioSong } from '../../common/projects/studio-edit.ts';
import { baseName } from '../../ui/shared/base-name.ts';
import { editDuration, type StudioEdit } from './edit.ts';

/** A song that is not yet in an edit. */
export type NewSong = Omit<StudioSong, 'id'>;

const SHORTEST_SONG = 0.5;

interface StoredSong {
  path: string | null | undefined;
  enabled: boolean | undefined;
  start: number | undefined;
  trimStart: number | undefined;
  /** Missing or 0: to the song's end. */
  trimEnd: number | null | undefined;
  duration: number | null | undefined;
  fadeIn: number | undefined;
  fadeOut: number | undefined;
}

const toSong = (song: StoredSong): NewSong[] => {
  const { path, enabled, start = 0, trimStart = 0, trimEnd, duration, fadeIn, fadeOut } = song;
  if (!path || enabled === false) return [];
  const heard = (trimEnd || duration || 0) - trimStart;
  return [
    {
      file: path,
      name: baseName(path),
      tlStartSec: Math.max(0, start),
      inSec: Math.max(0, trimStart),
      ...(heard > 0 && { durSec: heard }),
      fadeInSec: fadeIn ?? 0,
      fadeOutSec: fadeOut ?? 0,
    },
  ];
};

/** The songs of a project where it plays them, without those that it leaves out. */
export const projectSongs = (project: MediaPoolProject | null): NewSong[] => {
  if (!project) return [];
  return [
    ...toSong({
      path: project.songPath,
      enabled: project.song1Enabled,
      start: project.song1StartTime,
      trimStart: project.songTrimStart,
      trimEnd: project.songTrimEnd,
      duration: project.song1Duration,
      fadeIn: project.song1FadeIn,
      fadeOut: project.song1FadeOut,
    }),
    ...toSong({
      path: project.song2Path,
      enabled: project.song2Enabled,
      start: project.song2StartTime,
      trimStart: project.song2TrimStart,
      trimEnd: project.song2TrimEnd,
      duration: project.song2Duration,
      fadeIn: project.song2FadeIn,
      fadeOut: project.song2FadeOut,
    }),
  ];
};

/** A song as the film was made with it. */
export const songOfLane = ({ path, name, ...lane }: EditorSongLane): NewSong => {
  const { tlStartSec = 0, inSec = 0, outSec = 0, fadeInSec = 0, fadeOutSec = 0 } = lane;
  return {
    ...{ file: path, name: name || baseName(path), tlStartSec, inSec, fadeInSec, fadeOutSec },
    ...(outSec > inSec && { durSec: outSec - inSec }),
  };
};

/** Where a song is heard in a film, in seconds of the film. */
export const songSpan = (
  { tlStartSec = 0, durSec }: NewSong,
  filmLength: number,
): { start: number; end: number } => ({
  start: tlStartSec,
  end: Math.max(tlStartSec, Math.min(filmLength, tlStartSec + (durSec ?? filmLength))),
});

/** As the songs are mixed; null for a song that is too short to be heard. */
export const bedSong = ({ file, name, ...song }: NewSong, duration: number): MixedSong | null => {
  const { tlStartSec = 0, inSec = 0, durSec = duration, fadeInSec = 0, fadeOutSec = 0 } = song;
  const trimEnd = Math.min(duration, inSec + durSec);
  if (trimEnd - inSec < SHORTEST_SONG) return null;
  return {
    ...{ path: file, name, duration, trimStart: inSec, trimEnd, startTime: tlStartSec },
    ...{ fadeIn: fadeInSec, fadeOut: fadeOutSec },
  };
};

/** For editors and renders: as far as the film goes. */
export const exportSongs = (edit: StudioEdit): StudioExportSong[] => {
  const filmLength = editDuration(edit);
  return edit.audio.flatMap((song) => {
    const { file: path, name, inSec = 0, tlStartSec = 0, fadeInSec, fadeOutSec } = song;
    const { start, end } = songSpan(song, filmLength);
    const durSec = end - start;
    if (durSec <= 0) return [];
    // The film's end comes before the song's own.
    const isCut = song.durSec === undefined || durSec < song.durSec;
    const times = { inSec, outSec: inSec + durSec, tlStartSec, durSec };
    return { path, name, ...times, fadeInSec, fadeOutSec: isCut ? 0 : fadeOutSec };
  });
};
