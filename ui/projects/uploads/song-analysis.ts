/*
 * Sends a song to the service and asks for its analysis until it is done, has failed or takes too
 * long. `runSongAnalysisCloud` goes through the steps in order: open a session, send the file,
 * start the analysis, poll. `analyzeSongCloud` puts shared reuse around it, so that callers with
 * the same song can get one result. Cancelling is noticed between the steps, and its error carries
 * a mark that tells it from a failure.
 */
import type { SongAnalysis } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { analysisSourceKeys, sharedAnalysisReuse } from '../../service/analysis-reuse.ts';
import type { ApiError } from '../../service/request.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';
import { getUserId } from '../../service/session.ts';
import { baseName } from '../../shared/base-name.ts';
import { pause } from '../../shared/pause.ts';
import { createWaitingTime } from '../../shared/waiting-time.ts';
import { uploadFileToPresignedUrl } from './presigned-upload.ts';

/** What the service hears in a song: its beats and its parts. */

export interface SongAnalysisOptions {
  signal?: AbortSignal | null;
  /** Gets the id with which the analysis can be cancelled. */
  onStarted?: ((analysisId: string) => void) | null;
}

const TIME_LIMIT_MS = 600_000;
const POLL_MS = 2_500;
/**
 * Reached with the eighth failure in a row, as 8 times 2.5 seconds is 20; the ninth waits no
 * longer.
 */
const LONGEST_PAUSE_MS = 20_000;
/**
 * Counted in a row: one answer sets the count back to 0.
 */
const MOST_FAILURES = 10;
/** Asking again would be answered the same. */
const FINAL_STATUSES: ReadonlySet<number | undefined> = new Set([401, 403, 404]);

const CONTENT_TYPES = new Map([
  ['wav', 'audio/wav'],
  ['mp3', 'audio/mpeg'],
  ['m4a', 'audio/mp4'],
  ['aac', 'audio/aac'],
  ['flac', 'audio/flac'],
  ['aif', 'audio/aiff'],
  ['aiff', 'audio/aiff'],
]);

/**
 * The letters' case does not matter. An ending that the table lacks, such as that of Intro.OGG,
 * passes as audio/mpeg.
 */
export const songContentType = (path: string): string =>
  CONTENT_TYPES.get(path.split('.').at(-1)?.toLowerCase() ?? '') ?? 'audio/mpeg';

/**
 * `analyzeSongCloud` goes by the `cancelled` mark, not by the message.
 */
export const songAnalysisCancelledError = () =>
  Object.assign(new Error('Song analysis cancelled'), { cancelled: true });

const stopIfCancelled = (signal?: AbortSignal | null): void => {
  if (signal?.aborted) throw songAnalysisCancelledError();
};

interface AnalysisState {
  status: string;
  result?: SongAnalysis;
  error?: string;
}

const waitForAnalysis = async (
  address: string,
  signal?: AbortSignal | null,
): Promise<SongAnalysis> => {
  const waiting = createWaitingTime(TIME_LIMIT_MS);
  let failures = 0;
  while (!waiting.isOver()) {
    stopIfCancelled(signal);
    // Stays null when the question fails, which leads past both checks below to the pause.
    let state: AnalysisState | null = null;
    try {
      state = await requestWhileHeard<AnalysisState>(address);
      failures = 0;
    } catch (error) {
      failures += 1;
      if (failures === MOST_FAILURES || FINAL_STATUSES.has((error as ApiError).status)) throw error;
    }
    // 'done' without a result counts as pending and is asked for again until the time is over.
    if (state?.status === 'done' && state.result) return state.result;
    if (state?.status === 'error') throw new Error(state.error || 'Song analysis failed');
    await pause(Math.min(LONGEST_PAUSE_MS, POLL_MS * Math.max(1, failures)));
  }
  throw new Error('Song analysis timed out');
};

export const runSongAnalysisCloud = async (
  songPath: string,
  { signal, onStarted }: SongAnalysisOptions = {},
): Promise<SongAnalysis> => {
  const stamp = await desktopBridge()?.statFile(songPath);
  // An empty file is refused like one that is missing.
  if (!stamp?.size) throw new Error('Song file is unavailable');
  stopIfCancelled(signal);
  const contentType = songContentType(songPath);
  const session = await requestWhileHeard<{ analysisId?: string; upload?: { url?: string } }>(
    '/veloran/song-analysis',
    {
      method: 'POST',
      body: { filename: baseName(songPath) || 'song.mp3', size: stamp.size, contentType },
    },
  );
  const { analysisId, upload } = session ?? {};
  if (!analysisId || !upload?.url) throw new Error('Song analysis could not start');
  // Told before the next look at the signal: a caller who has cancelled meanwhile still gets the
  // id to end the analysis with.
  onStarted?.(analysisId);
  stopIfCancelled(signal);
  // The transfer does not get the signal, so a cancellation during it takes effect only
  // afterwards.
  await uploadFileToPresignedUrl(upload.url, songPath, contentType);
  stopIfCancelled(signal);
  const address = `/veloran/song-analysis/${encodeURIComponent(analysisId)}`;
  await requestWhileHeard(`${address}/start`, { method: 'POST' });
  return waitForAnalysis(address, signal);
};

/** The same song is analysed once a week at most, however often it is asked for. */
export const analyzeSongCloud = async (
  songPath: string,
  options: SongAnalysisOptions = {},
): Promise<SongAnalysis> => {
  const sources = await analysisSourceKeys(
    [{ path: songPath }],
    async (path) => (await desktopBridge()?.statFile(path)) ?? null,
  );
  const query = {
    owner: getUserId(),
    kind: 'song-v1',
    sources,
    // Beats or a tempo are enough; a placeholder is turned down even when it has both.
    accept: ({ placeholder, beats, bpm }: SongAnalysis) =>
      !placeholder && ((beats?.length ?? 0) > 0 || Number(bpm) > 0),
  };
  const run = async (): Promise<SongAnalysis> => {
    try {
      // The options are those of the caller whose run this is; others who share it have no hold on
      // its signal.
      return await runSongAnalysisCloud(songPath, options);
    } catch (error) {
      // To the service a cancelled analysis has failed.
      stopIfCancelled(options.signal);
      throw error;
    }
  };
  try {
    return await sharedAnalysisReuse().run(query, run);
  } catch (error) {
    const { cancelled } = error as { cancelled?: boolean };
    // Only a cancellation that did not come from this caller's own signal leads to another run.
    // Failures, and the caller's own cancellation, are thrown on.
    if (!cancelled || options.signal?.aborted) throw error;
    // The run that was shared belonged to somebody who gave it up.
    return analyzeSongCloud(songPath, options);
  }
};
