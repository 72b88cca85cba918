/*
 * Keeps an analysis for the path of each of the film's songs, asking the service just for those
 * without a usable one. A call to analyse either answers from the stored analyses or starts a run,
 * which merges its results into the film state and sets analysisState. While followed, a change of
 * the film can start this by itself, but only from 'idle', so the other states also act as a lock.
 * Stopping makes the run stale, so its late results are ignored.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { Song, SongAnalysis } from '../../../common/films/songs.ts';
import { buildBeatMap, isUsableAnalysis } from '../../film/model/beat-map.ts';
import type { FilmStore } from '../../film/saving.ts';
import { analyzeSongCloud } from '../../projects/uploads/song-analysis.ts';
import { createOutageEnds } from '../../service/outage.ts';
import { cancelSongAnalysisCloud } from '../../service/veloran.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { MusicState } from './music.ts';

export interface Analysis {
  /**
   * Null means that the run failed, or that a newer run or a stop overtook it; without any song
   * path the stored analyses come back as they are.
   */
  analyse(): Promise<Record<string, SongAnalysis> | null>;
  cancel(): void;
  /** Other songs are played now; of all but the known ones nothing was heard yet. */
  restart(known: Song[]): void;
  follow(): () => void;
}

export const NOT_HEARD = 'We couldn’t analyze this song. Check your connection and try again.';

/** What the service hears in the songs, each on its own. */
export const createAnalysis = (film: FilmStore, state: StoreApi<MusicState>): Analysis => {
  const outageEnds = createOutageEnds();
  const runs = createRuns();
  // The run that callers with the same signature share; cleared when it ends or is stopped.
  let running: {
    signature: string;
    result: Promise<Record<string, SongAnalysis> | null>;
  } | null = null;
  let abort = new AbortController();
  let started: string[] = [];

  // The message is the same whatever went wrong; a run logs the real reason to the console first.
  const fail = (): null => {
    film.setState({ analysisState: 'error' });
    state.setState({ analysisError: NOT_HEARD });
    return null;
  };

  /** What failed for want of the service goes on by itself once that answers. */
  const goOnAfterOutage = async (isWanted: () => boolean, since: number): Promise<void> => {
    // analyse looks again at what is missing, so songs that were heard before the failure are not
    // sent again.
    if (await outageEnds(isWanted, since)) await analyse();
  };

  const run = async (paths: string[]): Promise<Record<string, SongAnalysis> | null> => {
    const still = runs.begin();
    const since = Date.now();
    abort = new AbortController();
    started = [];
    const { signal } = abort;
    const onStarted = (id: string) => void started.push(id);
    // This notifies startByItself before `running` is assigned; as the state is no longer 'idle',
    // no second run begins from within.
    film.setState({ analysisState: 'running' });
    state.setState({ analysisError: '' });
    // Waiting for all outcomes lets one song fail without losing what was heard in the others.
    const settled = await Promise.allSettled(
      paths.map((path) => analyzeSongCloud(path, { signal, onStarted })),
    );
    if (!still()) return null;
    try {
      // Read after the wait, since songs may have been added or removed meanwhile; results for
      // removed ones are left out.
      const { songs, songAnalyses } = film.getState();
      const merged = { ...songAnalyses };
      settled.forEach((outcome, index) => {
        const path = paths[index] as string;
        if (outcome.status === 'fulfilled' && songs.some((song) => song.path === path))
          merged[path] = outcome.value;
      });
      // Stored before any failure is thrown, so the next attempt needs only the rest.
      film.setState({ songAnalyses: merged });
      // Its folder was found elsewhere meanwhile.
      const isUnheard = ({ path }: Song) =>
        path && !paths.includes(path) && !isUsableAnalysis(merged[path]);
      if (songs.some(isUnheard)) return await analyse();
      const failed = settled.find((outcome) => outcome.status === 'rejected');
      if (failed) throw failed.reason;
      if (!buildBeatMap(songs, merged)) throw new Error('Song analysis is incomplete');
      film.setState({ analysisState: 'done' });
      return merged;
    } catch (error) {
      console.error('[veloran] song analysis failed', error);
      // Waits in the background, while callers get their null at once; a newer run or an abort
      // ends the wish to go on.
      void goOnAfterOutage(() => still() && !signal.aborted, since);
      return fail();
    }
  };

  const analyse = (): Promise<Record<string, SongAnalysis> | null> => {
    const { songs, songAnalyses } = film.getState();
    // Two songs cut from one file are heard once, and songs without a path are left out.
    const paths = [...new Set(songs.map(({ path }) => path).filter(Boolean))];
    if (paths.length === 0) return Promise.resolve(songAnalyses);
    const needed = paths.filter((path) => !isUsableAnalysis(songAnalyses[path]));
    if (needed.length === 0) {
      if (!buildBeatMap(songs, songAnalyses)) return Promise.resolve(fail());
      film.setState({ analysisState: 'done' });
      state.setState({ analysisError: '' });
      return Promise.resolve(songAnalyses);
    }
    const signature = needed.join('\u001f');
    if (running?.signature === signature) return running.result;
    const own = { signature, result: run(needed) };
    running = own;
    // A newer run may have taken the place already, and must not be cleared by the end of an older
    // one.
    own.result.finally(() => {
      if (running === own) running = null;
    });
    return own.result;
  };

  const stop = (): void => {
    // The aborted calls still settle, but their run is stale by then and returns null instead of
    // reporting an error.
    runs.drop();
    running = null;
    abort.abort();
    // Emptying the list as it is read keeps a second stop from cancelling the same jobs again.
    for (const id of started.splice(0)) void cancelSongAnalysisCloud(id);
  };

  const startByItself = (): void => {
    const { songs, analysisState } = film.getState();
    // A known song is answered at once, and beats have no place in a song without a length.
    const isReady = songs.length > 0 && songs.every(({ path, duration }) => path && duration > 0);
    if (isReady && analysisState === 'idle') void analyse();
  };

  return {
    analyse,

    cancel: () => {
      stop();
      film.setState({ analysisState: 'cancelled' });
      state.setState({ analysisError: '' });
    },

    restart: (known) => {
      // Must come first: setting 'idle' below can start a new run at once through the
      // subscription, and stopping afterwards would abort that one.
      stop();
      const { songAnalyses } = film.getState();
      const paths = new Set(known.map(({ path }) => path));
      film.setState({
        analysisState: 'idle',
        songAnalyses: Object.fromEntries(
          Object.entries(songAnalyses).filter(([path]) => paths.has(path)),
        ),
      });
      state.setState({ analysisError: '' });
    },

    follow: () => {
      let isFollowed = true;
      const isFailed = () => isFollowed && film.getState().analysisState === 'error';
      // It may have failed when the film was open before, and the service have been away since.
      if (isFailed()) void goOnAfterOutage(isFailed, performance.timeOrigin);
      startByItself();
      const unsubscribe = film.subscribe(startByItself);
      return () => {
        isFollowed = false;
        // Before the state goes back to 'idle', as startByItself would otherwise begin a run while
        // closing.
        unsubscribe();
        abort.abort();
        // A film that was closed has no failure to tell; opened again, it begins anew.
        runs.drop();
        running = null;
        if (film.getState().analysisState === 'running') film.setState({ analysisState: 'idle' });
      };
    },
  };
};
