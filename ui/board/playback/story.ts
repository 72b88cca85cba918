/*
 * Works out the film that the board holds and, while it is followed, has a video of its pictures
 * built through the desktop bridge. A change of the shown film or of the replaced files makes the
 * entries anew; if they differ, a pause begins, then a build, whose address or failure lands in
 * the state. Every change of entries starts a new run, and a build whose run is no longer the
 * latest writes nothing. Reading the film needs no following.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Song } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { filmSongs } from '../../film/music-bed.ts';
import type { FilmStore } from '../../film/saving.ts';
import { findReplaced } from '../../media/offline-files.ts';
import { isReplaced, replacedFiles } from '../../media/replaced-files.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { memoLast } from '../../shared/memo-last.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { PREVIEW_FPS, previewEntries } from '../model/preview-entries.ts';
import { sourceOfRow } from '../model/shot-picture.ts';
import { rowSettingsKey } from '../model/shot-settings.ts';
import { boardAnalysis, boardBeatGrid, filmLength } from '../model/story-clock.ts';
import { storySections } from '../model/story-sections.ts';
import { type StorySlot, storySlots } from '../model/story-slots.ts';
import type { ShownFilm, ShownFilmStore } from '../shown-film.ts';

/** The film as it would be rendered now. */
export interface StoryFilm {
  slots: StorySlot[];
  /** Seconds. */
  length: number;
  song: Song | undefined;
}

export interface StoryState {
  status: 'idle' | 'building' | 'ready' | 'error';
  /** Of the pictures, to be played with the song. */
  url: string;
  /** Where the colours of the shot that is seen are stored: the pictures are as they were filmed. */
  settingsKey: string | null;
}

/** Plays the film that the board holds before it is rendered. */
export interface Story {
  state: StoreApi<StoryState>;
  film(): StoryFilm;
  /** That shot is seen now, or none. */
  see(shot: FilmEntry | null | undefined): void;
  /** Has its pictures made anew after each change, until the returned function is called. */
  follow(): () => void;
}

/** A burst of edits is shown once. */
const PAUSE_MS = 180;

interface Parts {
  film: FilmStore;
  shown: ShownFilmStore;
}

export const createStory = ({ film, shown }: Parts): Story => {
  const state = createStore<StoryState>(() => ({ status: 'idle', url: '', settingsKey: null }));
  const runs = createRuns();

  // The songs come as separate arguments, so that a list made anew around the same songs need not
  // count as a change. Each step needs the one before: the length and analysis give the beats,
  // these the sections, and those the slots.
  const tell = memoLast(
    (
      { source, entries, clusters }: ShownFilm,
      songAnalysis: FlowState['songAnalysis'],
      ...songs: Song[]
    ): StoryFilm => {
      const { review } = source;
      const length = filmLength(review, clusters, songs);
      const analysis = boardAnalysis(review, songAnalysis);
      const beats = boardBeatGrid(analysis, length, songs[0]?.trimStart ?? 0);
      const sections = storySections(clusters, length, beats);
      return { slots: storySlots(source, entries, sections, beats), length, song: songs[0] };
    },
  );
  const readFilm = (): StoryFilm => {
    const flow = film.getState();
    return tell(shown.getState(), flow.songAnalysis, ...filmSongs(flow));
  };

  const entriesNow = () => {
    const { source } = shown.getState();
    const { slots, length } = readFilm();
    // An empty list stands for a film without a single shot, for which nothing is built.
    if (!slots.some(({ shot }) => shot)) return [];
    const pathOf = ({ shot }: StorySlot) => {
      const path = shot ? sourceOfRow(source, shot.rawRow).path : '';
      // Black where another wedding's clip lies.
      return isReplaced(path) ? '' : path;
    };
    return previewEntries(slots, length, pathOf);
  };

  const build = async (entries: ReturnType<typeof entriesNow>, still: () => boolean) => {
    const bridge = desktopBridge();
    try {
      // Empty paths drop out here, as flatMap adds nothing for an empty list; the entries
      // themselves keep them.
      const paths = entries.flatMap(({ path }) => path || []);
      // This may change the replaced files while the story is followed. The entries are then made
      // again with an empty path, and this run is outdated before it asks for a video.
      await findReplaced(filmSources(film.getState(), paths));
      // Without those it is another film by now.
      if (!still()) return;
      const made = await bridge?.buildVeloranTimelinePreview({
        entries,
        width: 960,
        height: 540,
        fps: PREVIEW_FPS,
      });
      // A missing bridge leaves nothing made, so it ends as an error too.
      if (!made?.ok) throw new Error(made?.error);
      const url = await bridge?.pathToFileUrl(made.path);
      if (still()) state.setState({ status: 'ready', url });
    } catch {
      // The last address goes as well, since those pictures are of an earlier film.
      if (still()) state.setState({ status: 'error', url: '' });
    }
  };

  return {
    state,
    film: readFilm,
    see: (shot) => {
      const settingsKey = shot ? rowSettingsKey(shown.getState().source, shot.rawRow) : null;
      // This is called for each picture that is shown, so subscribers hear of it only when the key
      // changes.
      if (state.getState().settingsKey !== settingsKey) state.setState({ settingsKey });
    },
    follow: () => {
      let timer: ReturnType<typeof setTimeout> | undefined;
      let known: ReturnType<typeof entriesNow> | null = null;
      const look = () => {
        const entries = entriesNow();
        // Changes that leave the entries equal build nothing. The first look compares with null,
        // so even an empty film sets the state.
        if (deepEqual(entries, known)) return;
        known = entries;
        clearTimeout(timer);
        // The run begins before the check for an empty list, so that a build under way cannot
        // bring its video back to a film that has lost its shots.
        const still = runs.begin();
        if (entries.length === 0) return state.setState({ status: 'idle', url: '' });
        // The address stays, so the last pictures can be played until the new ones are ready.
        state.setState({ status: 'building' });
        // Each change starts the pause again: after edits at 0, 100 and 200 ms the build begins at
        // 380.
        timer = setTimeout(() => void build(entries, still), PAUSE_MS);
      };
      look();
      const stops = [shown.subscribe(look), replacedFiles.subscribe(look)];
      return () => {
        for (const stop of stops) stop();
        clearTimeout(timer);
        // A build already sent off cannot be called back; dropping its run keeps its result out of
        // the state.
        runs.drop();
      };
    },
  };
};
