/*
 * Creates a cloud job for a film, has the desktop bridge make a proxy of each source, sends the
 * proxies and the plain files, and hands the job over. One run object carries the job, the signal,
 * the progress and the telemetry through all steps. Preparing and uploading overlap: finished
 * proxies enter a queue that several workers empty, and items that fail are collected and repeated
 * in later rounds. An abort takes another path than a failure: it is rethrown instead of
 * collected, and the job is then left for the caller to cancel.
 */
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import { codedError, errorCode, errorMessage } from '../../../common/coded-error.ts';
import { desktopBridge } from '../../bridge.ts';
import { cancelCloudJob } from '../../service/jobs.ts';
import { createWorkQueue, inParallel } from '../../shared/in-parallel.ts';
import { createHighlightsJob, type HighlightsFilm, type HighlightsJob } from './highlights-job.ts';
import type { NamedSource } from './highlights-maps.ts';
import {
  createHighlightsProgress,
  expectedProxyBytes,
  type HighlightsProgress,
} from './highlights-progress.ts';
import { handOverJob, uploadJobFile } from './job-files.ts';
import { assertOwnFile } from './own-file.ts';
import { measureUploadSpeed } from './speed-probe.ts';
import { failureCode, isAbort, throwIfAborted } from './upload-errors.ts';
import { startUploadLease } from './upload-lease.ts';
import type { OnUploadFlowProgress } from './upload-progress.ts';
import { createTelemetry, type TelemetryReporter } from './upload-telemetry.ts';

/** Turns a prepared highlights film into a submitted cloud job. */

export interface HighlightsUpload extends HighlightsFilm {
  signal?: AbortSignal | null;
  onProgress?: OnUploadFlowProgress;
  /** Gets the job's id as soon as the job exists. */
  onJobCreated?: (jobId: string) => void;
}

/**
 * The id ties a file to its expected size in startRun, which uses the keys 'song', 'video:0',
 * 'video:1' and so on.
 */
interface UploadItem {
  id: string;
  path: string;
  size: number;
  type: string;
  /** The file's name in the job. */
  filename: string;
}

/**
 * Keeps the item beside its error, so that a later round can repeat just these and the original
 * error can still be thrown at the end.
 */
interface Failed<Item> {
  item: Item;
  error: unknown;
}

interface Run extends HighlightsJob {
  bridge: DesktopBridge;
  signal?: AbortSignal | null;
  report: OnUploadFlowProgress;
  progress: HighlightsProgress;
  telemetry: TelemetryReporter;
}

const WORKERS = 4;
const RETRY_WORKERS = 2;
/**
 * Counts the first pass too, so an item gets at most two repeats.
 */
const ROUNDS = 3;

/**
 * This limit and the ratio below must both hold: 19 sources allow no gap, 20 allow one, 40 allow
 * two, and 60 or more allow three.
 */
const MOST_SKIPPED = 3;
/** One clip may be left out for every so many. */
const SOURCES_PER_SKIPPED = 20;
/**
 * A failure with any other code ends the whole run, even when it concerns a single source.
 */
const SKIPPABLE: ReadonlySet<string | undefined> = new Set([
  'source_unreadable',
  'proxy_failed',
  'proxy_stalled',
]);

/** Does the work and lists what failed; only the user's cancelling ends it early. */
const tryEach = async <Item>(
  items: Item[],
  width: number,
  signal: AbortSignal | null | undefined,
  work: (item: Item) => Promise<void>,
): Promise<Failed<Item>[]> => {
  // Filled in the order in which items fail, so the first entry is the earliest failure and not
  // the lowest index.
  const failed: Failed<Item>[] = [];
  await inParallel(items, width, async (item) => {
    throwIfAborted(signal);
    try {
      await work(item);
    } catch (error) {
      // An abort has to escape here; in the list it would look like one more item to repeat.
      if (isAbort(error)) throw error;
      failed.push({ item, error });
    }
  });
  return failed;
};

const prepareSource = async (
  { bridge, signal, sources, sourceSizes }: Run,
  index: number,
  onProgress: (share: number) => void,
): Promise<{ path: string; size: number }> => {
  const source = sources[index] as NamedSource;
  const name = source.name || 'footage';
  const proxy = await bridge.makeProxy(source.path, ({ pct }) => onProgress(pct / 100));
  // The signal is not passed to makeProxy, so an abort during that call is noticed when it
  // returns.
  throwIfAborted(signal);
  if (!proxy.ok || !proxy.proxyPath) {
    const { error, code } = proxy as { error?: string; code?: string };
    const reason = (error || 'unknown proxy error').slice(-350);
    // A failure without a code becomes 'proxy_failed', which is skippable. Of a long reason the
    // last 350 characters are kept.
    throw codedError(`Could not prepare ${name}: ${reason}`, code || 'proxy_failed');
  }
  // Comes after the proxy is made and before it is handed on, so a source that does not pass
  // counts as failed although its proxy exists.
  await assertOwnFile(source.path, sourceSizes[index] ?? 0);
  const { size } = await bridge.getFileStats(proxy.proxyPath);
  if (!size) throw new Error(`Prepared file is empty: ${name}`);
  return { path: proxy.proxyPath, size };
};

/** Prepares every source in up to three rounds, and answers those that failed in all of them. */
const prepareSources = async (
  run: Run,
  add: (item: UploadItem) => void,
): Promise<Failed<number>[]> => {
  const { sources, sourceNames, signal, telemetry, progress, report } = run;
  // Shared by all rounds, so late successes add to the earlier ones. Failures are not counted:
  // with 59 of 60 sources ready the percentage stays at 98.
  let done = 0;
  const prepare = async (index: number) => {
    const source = sources[index] as NamedSource;
    const id = `video:${index}`;
    telemetry.note({
      phase: 'preparing_proxies',
      last_event: 'proxy_started',
      current_item: source.cloudName || id,
    });
    try {
      const proxy = await prepareSource(run, index, (share) => {
        progress.prepared(id, share);
        report(progress.record());
      });
      // Hands the proxy over at once, so that a worker can send it while other sources are still
      // being prepared.
      add({ id, ...proxy, type: 'video/mp4', filename: sourceNames[index] ?? source.cloudName });
    } catch (error) {
      if (isAbort(error)) throw error;
      telemetry.note({ last_event: 'proxy_failed', last_error: errorMessage(error) });
      const sourceFilename = source.name || source.cloudName || 'footage';
      // Extends the same error instead of wrapping it, so its code is still there when
      // skippedSources looks for it.
      throw Object.assign(error as Error, { sourceFilename });
    }
    done += 1;
    telemetry.note({ last_event: 'proxy_completed', last_error: '', proxy_done: done });
    const pct = Math.round((done / sources.length) * 100);
    report({ phase: 'proxy', fileIndex: done, filesTotal: sources.length, pct });
  };

  // Works on indexes, so a repeated source keeps its id, its size and its name in the job.
  let failed = await tryEach([...sources.keys()], WORKERS, signal, prepare);
  for (let round = 2; round <= ROUNDS && failed.length > 0; round++) {
    const again = failed.map(({ item }) => item);
    failed = await tryEach(again, RETRY_WORKERS, signal, prepare);
  }
  return failed;
};

const uploadItem = async (run: Run, item: UploadItem): Promise<void> => {
  const { jobId, signal, progress, telemetry, report } = run;
  const { id, path, size, type, filename } = item;
  telemetry.note({
    phase: id === 'song' ? 'uploading_song' : 'uploading_proxy',
    last_event: 'upload_started',
    current_item: id,
  });
  // Replaces nothing in the source list: this is the real size of the file, while startRun could
  // give only an estimate for a proxy.
  progress.started(id, size);
  report(progress.record());
  const onSent = (_pct: number, sent: { sent: number; total: number }) => {
    progress.sent(id, sent);
    report(progress.record());
  };
  try {
    await uploadJobFile(jobId, filename, type, path, onSent, signal);
  } catch (error) {
    // An abort is noted once for the whole run, in uploadAndQueueVeloran, and not as a failed
    // upload.
    if (!isAbort(error))
      telemetry.note({ last_event: 'upload_failed', last_error: errorMessage(error) });
    throw error;
  }
  // Must come before the record is read, because upload_done is taken from that record.
  progress.completed(id);
  const record = progress.record();
  telemetry.note({
    last_event: 'upload_completed',
    last_error: '',
    upload_done: record.fileIndex,
  });
  report(record);
};

/** A few clips that nobody can read do not cost the couple their film. */
const skippedSources = ({ sources }: Run, failed: Failed<number>[]): string[] => {
  // With no failures all three conditions hold, and the answer is an empty list.
  const canSkip =
    failed.length <= MOST_SKIPPED &&
    failed.length * SOURCES_PER_SKIPPED <= sources.length &&
    failed.every(({ error }) => SKIPPABLE.has(errorCode(error)));
  if (!canSkip) throw failed[0]?.error;
  return failed.map(({ item }) => (sources[item] as NamedSource).cloudName);
};

/** Uploads while it prepares; answers the names of the sources that the film does without. */
const uploadEverything = async (run: Run): Promise<string[]> => {
  const { plain, signal } = run;
  const queue = createWorkQueue<UploadItem>();
  const failed: Failed<UploadItem>[] = [];
  let isHopeless = false;
  const worker = async () => {
    // Looked at between items only, so an upload that has begun is finished even when the run is
    // lost.
    while (!isHopeless) {
      throwIfAborted(signal);
      const item = await queue.take();
      // Relies on take answering nothing once the queue is closed; otherwise the wait for the
      // workers would not end.
      if (!item) return;
      // A failed upload goes on the list and the worker takes the next item; an abort rejects the
      // worker.
      failed.push(...(await tryEach([item], 1, signal, (one) => uploadItem(run, one))));
    }
  };
  // Settling keeps an aborted worker from becoming an unhandled rejection while proxies are still
  // being made.
  const uploads = Promise.allSettled(Array.from({ length: WORKERS }, worker));
  // These files need no preparing, so the workers have something to send before the first proxy is
  // ready.
  for (const item of plain) queue.add(item);
  let skipped: string[];
  try {
    skipped = skippedSources(run, await prepareSources(run, queue.add));
  } catch (error) {
    // What is on its way still arrives, and the next try need not send it again; the rest stays here.
    isHopeless = true;
    throw error;
  } finally {
    queue.close();
    await uploads;
  }
  // Settled promises do not throw by themselves, so an abort inside a worker is raised here.
  for (const ended of await uploads) if (ended.status === 'rejected') throw ended.reason;

  let open = failed;
  // The workers' own pass was round one, which is why counting starts at two.
  for (let round = 2; round <= ROUNDS && open.length > 0; round++) {
    const again = open.map(({ item }) => item);
    open = await tryEach(again, RETRY_WORKERS, signal, (item) => uploadItem(run, item));
  }
  // A source may be left out, but a file that was ready and could not be sent fails the film.
  if (open.length > 0) throw open[0]?.error;
  return skipped;
};

const startRun = (
  job: HighlightsJob,
  bridge: DesktopBridge,
  { signal, onProgress }: HighlightsUpload,
): Run => {
  const { jobId, sources, plain } = job;
  const uploadTotal = sources.length + plain.length;
  const song = plain.at(-1);
  // The last plain file is taken for the song. Its size counts as at least 1, also when there is
  // none.
  const expected = new Map([
    ['song', Math.max(1, song?.size ?? 0)],
    ...sources.map(
      ({ duration }, index) => [`video:${index}`, expectedProxyBytes(duration)] as const,
    ),
  ]);
  const progress = createHighlightsProgress(expected, uploadTotal);
  const telemetry = createTelemetry(
    jobId,
    { proxy_total: sources.length, upload_total: uploadTotal },
    () => ({ uploaded_bytes: progress.uploadedBytes(), total_bytes: progress.totalBytes() }),
  );
  return {
    ...job,
    bridge,
    signal,
    progress,
    telemetry,
    report: (record) => onProgress?.(record),
  };
};

/** The job's id; whoever aborts the signal also cancels the job. */
export const uploadAndQueueVeloran = async (film: HighlightsUpload): Promise<string> => {
  const { signal, onJobCreated, onProgress } = film;
  const bridge = desktopBridge();
  const job = await createHighlightsJob(film, bridge, signal);
  const { jobId } = job;
  onJobCreated?.(jobId);
  // The caller knows the id by now and can cancel the job. Neither lease nor telemetry has
  // started, so nothing needs stopping.
  throwIfAborted(signal);

  const run = startRun(job, bridge as DesktopBridge, film);
  const { telemetry, progress } = run;
  await telemetry.send();
  const stopLease = startUploadLease(jobId);
  void measureUploadSpeed();
  telemetry.start();
  try {
    const skipped = await uploadEverything(run);
    // Catches an abort that came after the last upload, before the job is announced as submitting.
    throwIfAborted(signal);
    telemetry.note({
      phase: 'submitting',
      last_event: 'all_uploads_completed',
      current_item: '',
    });
    await telemetry.send();
    await handOverJob(jobId, skipped, signal);
  } catch (error) {
    const aborted = isAbort(error);
    telemetry.note({
      phase: aborted ? 'aborted' : 'failed',
      last_event: aborted ? 'upload_aborted' : 'upload_failed',
      last_error: errorMessage(error),
    });
    // Sent before the job is cancelled and before the telemetry is stopped below.
    await telemetry.send();
    if (!aborted)
      await cancelCloudJob(jobId, {
        origin: 'upload_error',
        reasonCode: 'veloran_upload_failed',
        errorCode: failureCode(error),
      });
    throw error;
  } finally {
    telemetry.stop();
    stopLease();
  }
  // Reached only after a successful hand-over; it overrides the estimates, so the listener ends at
  // 100.
  onProgress?.({ ...progress.record(), phase: 'uploaded', pct: 100, etaSec: null });
  return jobId;
};
