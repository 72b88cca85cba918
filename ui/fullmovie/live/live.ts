/*
 * Joins the parts of one chapter around a shared host and its part store: footage, recorders,
 * preparing and exports. What the chapter holds is read from the part and changed through the
 * host, while the page store keeps only what the screen shows. Nothing here listens to either
 * store until open() is called, and the function it returns ends that again.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { LivePart } from '../../../common/projects/full-movie-project.ts';
import { isMadeOfOthers } from '../../media/made-of-others.ts';
import type { DerivedStore } from '../../shared/derive-store.ts';
import type { Movie } from '../movie.ts';
import { createRecordersAway, type RecordersAway } from '../recorders-away.ts';
import { sourcesIn } from '../sources.ts';
import { createLiveExports, type LiveExports } from './exports.ts';
import { withMovedFiles } from './footage-rules.ts';
import { createLiveHost } from './host.ts';
import { createLiveFootage, type LiveFootage } from './live-footage.ts';
import type { Preparing } from './preparing.ts';
import { followPreparing, openPreparing } from './preparing-away.ts';
import { createRecorders, type Recorders } from './recorders.ts';
import { tellMovie } from './telling.ts';

interface LivePage {
  recorderMessage: string;
  /** The files are shown although the chapter is finished. */
  showsFiles: boolean;
}

/** A chapter that goes into the film as it was filmed. */
export interface Live extends LiveExports {
  part: DerivedStore<LivePart>;
  page: StoreApi<LivePage>;
  footage: LiveFootage;
  recorders: Recorders;
  recordersAway: RecordersAway;
  preparing: Preparing;
  /**
   * Starts the listening; the caller must call the returned function when it leaves the chapter.
   */
  open(): () => void;
}

export const createLive = (movie: Movie, chapterId: string): Live => {
  const host = createLiveHost(movie, chapterId);
  const { part } = host;
  const page = createStore<LivePage>(() => ({ recorderMessage: '', showsFiles: false }));
  // May be work that was left running, so isPreparing can already be true here.
  const preparing = openPreparing(host);
  const { state } = preparing;
  // Passed as a function so that the footage asks for the state at that moment, not the one at
  // creation.
  const footage = createLiveFootage(host, () => state.getState().isPreparing);
  const clearError = () => state.setState({ error: '' });
  const recorders = createRecorders(host, (recorderMessage) => {
    page.setState({ recorderMessage });
    // An empty message also takes back the error of the last preparing.
    if (!recorderMessage) clearError();
  });
  const recordersAway = createRecordersAway(
    part,
    (chapter) => chapter.recorders ?? [],
    (moved) => host.change(withMovedFiles(part.getState(), moved)),
    (paths) => sourcesIn(movie.record.getState(), paths),
  );
  const exports = createLiveExports(host, preparing);
  const backToFilm = () => page.setState({ showsFiles: false });
  const tellWayBack = (): void => {
    // The way back needs both: files shown and a result to return to. Without a result, null is
    // reported.
    const showsSetup = page.getState().showsFiles && Boolean(part.getState().result);
    movie.reportsOf(chapterId).onReport({ backToFilm: showsSetup ? backToFilm : null });
  };
  /** Its film is made anew, as after every other change of its files. */
  let looked: LivePart['result'];
  const forgetOthers = async (): Promise<void> => {
    const { result } = part.getState();
    if (result === looked) return;
    // Set before the await, so that further changes of the part with the same result don't start a
    // second check.
    looked = result;
    if (!result) return;
    const made = [...result.preparedFiles, ...(result.recorders ?? [])];
    const find = (paths: string[]) => sourcesIn(movie.record.getState(), paths);
    // The result may be replaced during the check; the answer for the old one must not remove the
    // new one.
    if ((await isMadeOfOthers(made, find)) && part.getState().result === result)
      host.change({ result: null });
  };
  return {
    part,
    page,
    footage: {
      ...footage,
      changeFiles: (files, moved) => {
        footage.changeFiles(files, moved);
        // An error about the former files, such as too many of them, no longer holds.
        clearError();
      },
    },
    recorders,
    recordersAway,
    preparing,
    ...exports,
    open: () => {
      void forgetOthers();
      const stops = [
        footage.follow(),
        followPreparing(host, preparing),
        tellMovie({ host, preparing, exports }),
        part.subscribe(({ result }) => {
          void forgetOthers();
          // A new film shows itself.
          if (!result && page.getState().showsFiles) page.setState({ showsFiles: false });
          tellWayBack();
        }),
        page.subscribe(tellWayBack),
        () => movie.reportsOf(chapterId).onReport({ backToFilm: null }),
      ];
      return () => {
        // Preparing that still runs is kept for later if the movie wants it, or else cancelled.
        // The last stop withdraws backToFilm after both subscriptions have ended, so neither can
        // report it again.
        for (const stop of stops) stop();
      };
    },
  };
};
