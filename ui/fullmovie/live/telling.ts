/*
 * Keeps the movie informed about one Live chapter by following two stores, the chapter's own and
 * that of its preparation. One follower reports readiness, progress and failure; the other turns
 * the chapter's result into a monitor entry with addresses to play. Both tell the present state at
 * once and then every change that matters to them. The function that comes back ends both and
 * clears what they had reported.
 */
import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';
import { liveSourceFiles } from '../../../common/films/live-source-plan.ts';
import { resolveMediaUrl } from '../../media/media-address.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { DRIVE_AWAY } from '../monitor/chapter-monitor.ts';
import { sourcesIn } from '../sources.ts';
import type { LiveExports } from './exports.ts';
import type { LiveHost } from './host.ts';
import { MOST_FILES, type Preparing } from './preparing.ts';

/** What a Live chapter tells the movie that it belongs to. */

interface Parts {
  host: LiveHost;
  preparing: Preparing;
  exports: LiveExports;
}

const followReadiness = ({ host, preparing }: Parts): (() => void) => {
  const { part, movie, id } = host;
  const { state, run } = preparing;
  const { onApi, onRunning, onProgress, onReport } = movie.reportsOf(id);
  // Null equals neither true nor false, so the first look hands over the api whichever it is.
  let told: boolean | null = null;
  const look = (): void => {
    const { footage = [], result } = part.getState();
    const { isPreparing, pct, error } = state.getState();
    const { length } = footage.filter(({ tag }) => tag);
    // Only tagged footage counts towards the limit, and a chapter that has a result is not ready
    // to be made again.
    const ready = length > 0 && length <= MOST_FILES && !isPreparing && !result;
    onRunning(isPreparing);
    onReport({ hasFailed: !isPreparing && error !== '' && !result });
    onProgress(isPreparing ? { pct, stage: 'Preparing' } : null);
    // Progress calls `look` often; the api goes out again only when readiness flips.
    if (ready === told) return;
    told = ready;
    onApi({ ready, run });
  };
  look();
  const stops = [part.subscribe(look), state.subscribe(look)];
  return () => {
    for (const stop of stops) stop();
    onRunning(false);
    // The chapter may be made another way now.
    onReport({ hasFailed: false });
    onProgress(null);
    onApi(null);
  };
};

const followFilm = ({ host, preparing, exports }: Parts): (() => void) => {
  const { part, movie, id, name } = host;
  const { onMonitor } = movie.reportsOf(id);
  const runs = createRuns();

  const tell = async (result: LiveChapterResult | null): Promise<void> => {
    // Begun before the null check, so that a slower lookup for an earlier film cannot bring it
    // back after the monitor was cleared.
    const still = runs.begin();
    if (!result) return onMonitor(null);
    const sources = liveSourceFiles(result);
    const paths = sources.map(({ path }) => path);
    const sourceFiles = sourcesIn(movie.record.getState(), paths);
    // `played` has one entry at least, so an empty list can never pass for a whole film below.
    const played = sources.length > 0 ? paths : [(await preparing.findFilm(result)) ?? ''];
    const urls = (await Promise.all(played.map(resolveMediaUrl))).filter((url) => url !== null);
    if (!still()) return;
    // With three sources of which one has no address, 2 is not 3: the monitor then gets neither a
    // video nor any source addresses.
    const isWhole = urls.length === played.length;
    // The retry reads `told` when it is called, so it tells the result of that moment.
    if (!isWhole && sources.length > 0) preparing.fail(DRIVE_AWAY, paths, () => void tell(told));
    onMonitor({
      ...{ id, name: name(), duration: result.duration },
      videoUrl: isWhole ? urls[0] : null,
      sourceUrls: isWhole && sources.length > 0 ? urls : [],
      sourceFiles,
      sourceDurations: sources.map(({ duration }) => duration),
      onPreparePreview: preparing.prepareMovie,
      findFullFilm: preparing.findFullFilm,
      onOpenEditor: exports.openEditor,
      onExport: exports.exportFilm,
      exportLabel: 'EXPORT VIDEO',
    });
  };

  let told = part.getState().result ?? null;
  void tell(told);
  const stop = part.subscribe(({ result = null }) => {
    if (result === told) return;
    told = result;
    void tell(result);
  });
  return () => {
    stop();
    // Dropped before the monitor is cleared, or a lookup still under way could fill it again.
    runs.drop();
    onMonitor(null);
  };
};

export const tellMovie = (parts: Parts): (() => void) => {
  const stops = [followReadiness(parts), followFilm(parts)];
  return () => {
    for (const stop of stops) stop();
  };
};
