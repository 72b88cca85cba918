/*
 * Keeps a movie informed about one chapter's film through four followers: readiness, the run, the
 * stored record and the finished picture. Each subscribes to stores or the timeline of the flow
 * and turns changes into calls on the movie's reports. tellMovie starts them together and returns
 * one function that stops them all. On stopping, three withdraw what they reported, while the
 * record's follower hands over a change that is still waiting.
 */
import { sourceFilesOf } from '../../../common/projects/source-files.ts';
import { isMadeOfOthers } from '../../board/rounds/made-of-others.ts';
import { roundOnBoard } from '../../board/rounds/prepare-movie.ts';
import { type BoardTimeline, followTimeline } from '../../board/rounds/timeline.ts';
import { desktopBridge } from '../../bridge.ts';
import { contractMatchesSections } from '../../film/model/contract-fitting.ts';
import { allFilesOnline } from '../../media/files-online.ts';
import { resolveMediaUrl } from '../../media/media-address.ts';
import { withChanges } from '../../shared/keep-identity.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { isMusicReady } from '../../veloran/music/music.ts';
import type { ChapterApi } from '../model/hand-over.ts';
import type { Movie } from '../movie.ts';
import type { ChapterFilm } from './chapter-film.ts';

/** What a chapter's film tells the movie that it belongs to. */

type Reports = ReturnType<Movie['reportsOf']>;

/** A burst of changes is told once. */
const TELL_AFTER_MS = 300;

/** What its user has put in, and no film can be made of. */
const missingIn = ({ flow, step }: ChapterFilm): string | null => {
  const { film, footage, frameRates } = flow;
  const { isRenewed, review } = film.getState();
  // A finished film that is not being set up again lacks nothing, and neither does a setup that
  // the board already matches.
  if ((review && !isRenewed) || step.isBoardCurrent()) return null;
  // Just one reason is given, so the order ranks them: speed first, then the failed check, then
  // unreadable frame rates.
  if (frameRates.isTooSlow()) return 'a faster song or high-FPS footage';
  // Without its drive that is what it waits for.
  const isThere = footage.state.getState().reach === 'online';
  if (isThere && step.check() === 'failed') return 'another footage check';
  const isUnreadable = frameRates.state.getState().gate === 'probe-error';
  return isUnreadable ? 'clips whose frame rates can be read' : null;
};

/**
 * Stricter than having nothing missing: a check still going on or an untagged set of clips gives
 * no reason to show, but still keeps the chapter from being ready.
 */
const isReady = ({ flow, step }: ChapterFilm): boolean => {
  const { film, footage, making } = flow;
  const state = film.getState();
  const isPrepared =
    footage.state.getState().reach === 'online' &&
    isMusicReady(state) &&
    step.check() === 'done' &&
    contractMatchesSections(state.preflightContract, state.sections);
  return (
    isPrepared &&
    making.getState().what === null &&
    state.files.some(({ tag }) => tag) &&
    !step.isBusy() &&
    !step.isBoardCurrent() &&
    step.missing.shortages().length === 0
  );
};

/** Its setup, opened behind the finished film, would give another one now. */
const isOutdated = ({ flow, step }: ChapterFilm): boolean => {
  // `isRenewed` may be absent from the record, so comparing with true keeps the result a boolean.
  const { isRenewed, review } = flow.film.getState();
  return isRenewed === true && review !== null && !step.isBoardCurrent();
};

const followReadiness = (chapter: ChapterFilm, { onApi }: Reports): (() => void) => {
  const { flow, step } = chapter;
  const { film, footage, cutMap, making, footageScan, frameRates } = flow;
  // Built once, so later reports do not need new functions. Any frame rate result other than
  // 'allowed' counts as a failed preflight.
  const own: Pick<ChapterApi, 'run' | 'preflight'> = {
    run: () => step.generate(),
    preflight: async () => (await step.checkFrameRates()) === 'allowed',
  };
  let told: ChapterApi | null = null;
  const look = (): void => {
    const missing = missingIn(chapter);
    // Anything missing rules out ready, so the two are never reported together.
    const now = { ready: !missing && isReady(chapter), missing, isOutdated: isOutdated(chapter) };
    const next = told ? withChanges<ChapterApi>(told, now) : { ...own, ...now };
    // Many store changes leave these values as they were; the comparison by identity then keeps
    // the movie from being told again.
    if (next === told) return;
    told = next;
    onApi(told);
  };
  // The first look does not wait for a change, so the movie has the chapter's api from the start.
  look();
  const states = [footage.state, cutMap.state, frameRates.state, step.state, footageScan.progress];
  const stops = [film, making, ...states].map((source) => source.subscribe(look));
  return () => {
    for (const stop of stops) stop();
    onApi(null);
  };
};

const followMaking = ({ flow, step }: ChapterFilm, reports: Reports): (() => void) => {
  const backToFilm = () => flow.film.setState({ isRenewed: false });
  const tell = (): void => {
    const { isRenewed, review } = flow.film.getState();
    reports.onReport({ backToFilm: isRenewed && review ? backToFilm : null });
    const { what, pct, stage, uploadProgress, error } = flow.making.getState();
    // A start that is still being prepared already counts as running, before `what` is set.
    reports.onRunning(what !== null || step.state.getState().isStarting);
    // An empty string means no error. A failure is reported only after the run has ended and while
    // the setup is not open: with an error text and `isRenewed` true it is false.
    reports.onReport({ hasFailed: what === null && error !== '' && !isRenewed });
    reports.onProgress(what === null ? null : { pct, stage, uploadProgress });
    // A run begun from the reopened setup ends that setup, so its result is not hidden behind it.
    // This writes to the film store, which is not followed here, so it does not call `tell` again.
    if (what !== null && isRenewed) backToFilm();
  };
  tell();
  const stops = [flow.making, step.state].map((source) => source.subscribe(tell));
  return () => {
    for (const stop of stops) stop();
    reports.onRunning(false);
    reports.onReport({ hasFailed: false, backToFilm: null });
    reports.onProgress(null);
  };
};

/**
 * Each change restarts the wait: changes at 0, 100 and 200 ms are told once, at 500 ms, with the
 * record as it is then.
 */
const followRecord = ({ flow }: ChapterFilm, { onChange, onLastCopy }: Reports): (() => void) => {
  const { film } = flow;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tell = () => {
    clearTimeout(timer);
    // An undefined timer means nothing is waiting; `tellNow` relies on this to avoid telling the
    // same record twice.
    timer = undefined;
    onChange({ flow: film.getState() });
  };
  const stop = film.subscribe(() => {
    clearTimeout(timer);
    timer = setTimeout(tell, TELL_AFTER_MS);
  });
  const tellNow = () => {
    if (timer !== undefined) tell();
  };
  const stopTelling = onLastCopy(tellNow);
  return () => {
    stopTelling();
    stop();
    // Comes after unsubscribing, and hands over a change made within the last 300 ms, which would
    // otherwise be lost with the timer.
    tellNow();
  };
};

const followFilm = (chapter: ChapterFilm, reports: Reports): (() => void) => {
  const runs = createRuns();
  const isOfOthers = async (): Promise<boolean> => {
    const { round } = roundOnBoard(chapter.flow.board);
    return round !== null && isMadeOfOthers(round, chapter.flow.film.getState());
  };
  const tell = async (timeline: BoardTimeline | null): Promise<void> => {
    // Two awaits follow, and a newer timeline may arrive during them. The older call then stops at
    // the `still` check instead of overwriting the newer report.
    const still = runs.begin();
    const { board } = chapter.flow;
    // The video is offered only if the round on the board is not made of other material than the
    // record holds. Otherwise the address is null, though the timeline is still reported.
    const film = timeline?.moviePath && !(await isOfOthers()) ? timeline.moviePath : null;
    const videoUrl = film ? await resolveMediaUrl(film) : null;
    if (!still()) return;
    reports.onReport({ timeline });
    // Without clips there is nothing to show, so the monitor is cleared after the timeline has
    // been passed on.
    if (!timeline?.clips.length) return reports.onMonitor(null);
    const { duration, clips, songs } = timeline;
    reports.onMonitor({
      ...{ id: chapter.id, name: chapter.preset.label, videoUrl, duration },
      exportLabel: 'EXPORT VIDEO',
      onOpenEditor: chapter.openEditor,
      onExport: chapter.exportFilm,
      onPreparePreview: board.prepareMovie,
      // Checks the file and the round again when the film is asked for, since either may have
      // changed since this monitor was reported. If both hold, the existing file is given;
      // otherwise the caller gets the source files and a way to make it.
      findFullFilm: async () => {
        // Called before the first await, so the board cannot change between the request and this
        // call.
        const make = board.holdMovie();
        const check = desktopBridge()?.checkFilesExist;
        if (film && (await allFilesOnline([film], check)) && !(await isOfOthers()))
          return { path: film };
        return {
          sources: sourceFilesOf([clips, songs]),
          // A failed result becomes a thrown error, so the caller receives a path or a rejection.
          make: async ({ onProgress }) => {
            const made = await make(({ pct }) => onProgress(pct));
            if (!made.ok) throw new Error(made.error);
            return made.path;
          },
        };
      },
    });
  };
  const stop = followTimeline(chapter.flow.board, (timeline) => void tell(timeline));
  return () => {
    // Dropped first, so that a `tell` still waiting cannot report after the nulls below.
    runs.drop();
    stop();
    reports.onReport({ timeline: null });
    reports.onMonitor(null);
  };
};

export const tellMovie = (chapter: ChapterFilm, reports: Reports): (() => void) => {
  const stops = [followReadiness, followMaking, followRecord, followFilm].map((follow) =>
    follow(chapter, reports),
  );
  return () => {
    for (const stop of stops) stop();
  };
};
