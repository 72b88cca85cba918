/*
 * Chooses, relinks, trims and fades the one song of a chapter and lays the sections over it. The
 * song lives in the film's store and is changed through the flow's music, the sections through its
 * cut map; the store made here holds only the reading state and the last error. Files are measured
 * asynchronously, so put and relink make sure afterwards that nothing newer came in between.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Song } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { normalizeSections, trimSectionsToWindow } from '../../film/model/sections.ts';
import { NEW_SONG } from '../../film/model/song-list.ts';
import { AUDIO_FILE_PATTERN } from '../../media/file-kinds.ts';
import { baseName } from '../../shared/base-name.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { ChapterFilm } from './chapter-film.ts';

/** The one song of a chapter. */

const MAX_CHAPTER_SONG_SECONDS = 1200;
const UNREADABLE = 'Unable to read this song.';
/** A song that was exported anew may be a little longer. */
const SAME_SONG_SECONDS = 1;

export interface ChapterSong {
  state: StoreApi<{ isReading: boolean; error: string }>;
  put(path: string): Promise<void>;
  browse(): Promise<void>;
  /** The song's file lies elsewhere now. */
  relink(): Promise<void>;
  /** Seconds of the whole song. */
  trim(start: number, end: number): void;
  fade(fadeIn: number, fadeOut: number): void;
}

/**
 * Gives 0 when there is no bridge or no length for the path; put and relink both refuse that.
 */
const lengthOf = async (path: string): Promise<number> =>
  (await desktopBridge()?.probeDurations([path]))?.durationsByPath?.[path] ?? 0;

const chooseFile = async (): Promise<string | undefined> =>
  (await desktopBridge()?.selectAudioFiles())?.[0];

export const createChapterSong = ({ flow, preset }: ChapterFilm): ChapterSong => {
  const { film, music, cutMap } = flow;
  const state = createStore(() => ({ isReading: false, error: '' }));
  const runs = createRuns();
  const song = (): Song | undefined => film.getState().songs[0];
  // Does nothing without a song. A change builds a new song object, by which relink notices it.
  const change = (changes: Partial<Song>): void => {
    const known = song();
    if (known) music.changeSongs([{ ...known, ...changes }]);
  };

  const put = async (path: string): Promise<void> => {
    // A file dialog that was closed ends here, with the song and any error left alone.
    if (!path) return;
    if (!AUDIO_FILE_PATTERN.test(path)) return state.setState({ error: 'Choose an audio file.' });
    // Only the latest put may write from here on. An older one that finishes late changes neither
    // song nor error, and leaves isReading to the newer.
    const still = runs.begin();
    state.setState({ isReading: true, error: '' });
    try {
      const duration = await lengthOf(path);
      if (!still()) return;
      // Written this way round so that NaN is refused along with 0.
      if (!(duration > 0)) throw new Error(UNREADABLE);
      if (duration > MAX_CHAPTER_SONG_SECONDS)
        throw new Error(`Up to ${MAX_CHAPTER_SONG_SECONDS / 60} minutes per song.`);
      const known = film.getState().sections;
      const sections = known.length > 0 ? known : preset.parts;
      music.changeSongs([
        { ...NEW_SONG, path, name: baseName(path), duration, trimEnd: duration, volume: 1 },
      ]);
      // The sections share the song equally, whatever times they had: 240 seconds over 4 sections
      // give 0–60, 60–120, 120–180 and 180–240.
      cutMap.changeSections(
        sections.map((section, index) => ({
          ...section,
          start: (duration * index) / sections.length,
          end: (duration * (index + 1)) / sections.length,
        })),
      );
    } catch (error) {
      if (still()) state.setState({ error: (error as Error).message || UNREADABLE });
    } finally {
      if (still()) state.setState({ isReading: false });
    }
  };

  return {
    state,
    put,
    browse: async () => put((await chooseFile().catch(() => '')) ?? ''),

    relink: async () => {
      const asked = song();
      const path = await chooseFile().catch(() => '');
      // Compared by object after each wait: a trim, a fade or another song in the meantime ends
      // the relink quietly.
      if (!asked || !path || song() !== asked) return;
      const duration = await lengthOf(path).catch(() => 0);
      if (song() !== asked) return;
      // For a song of 200 seconds a file of 200.8 passes and one of 201.5 does not.
      const isSame = duration > 0 && Math.abs(duration - asked.duration) <= SAME_SONG_SECONDS;
      state.setState({ error: isSame ? '' : 'Choose the original song to keep your edits.' });
      // Trim, fades and sections stay. The file is set to undefined by name, or the old one would
      // be carried over.
      if (isSame) change({ path, name: baseName(path), file: undefined });
    },

    fade: (fadeIn, fadeOut) => change({ fadeIn, fadeOut }),

    trim: (start, end) => {
      const known = song();
      if (!known) return;
      const { trimStart = 0, fadeIn = 0, fadeOut = 0 } = known;
      const length = end - start;
      // Needs the old start beside the new window, so it uses the song as it was before the change
      // below.
      const sections = trimSectionsToWindow(film.getState().sections, trimStart, start, end);
      // The fades must fit into the new length, and the fade-in goes first: with 10 seconds left,
      // fades of 8 and 5 become 8 and 2.
      change({
        ...{ trimStart: start, trimEnd: end, startTime: 0 },
        fadeIn: Math.min(length, fadeIn),
        fadeOut: Math.min(Math.max(0, length - fadeIn), fadeOut),
      });
      cutMap.changeSections(normalizeSections(sections));
    },
  };
};
