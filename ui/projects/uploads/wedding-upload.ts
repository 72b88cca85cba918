import { codedError, errorCode, errorMessage } from '../../../common/coded-error.ts';
import { desktopBridge } from '../../bridge.ts';
import type { JobSettings } from '../../service/job-settings.ts';
import { cancelCloudJob } from '../../service/jobs.ts';
import { inParallel } from '../../shared/in-parallel.ts';
import { pause } from '../../shared/pause.ts';
import { createJob, handOverJob, uploadJobFile } from './job-files.ts';
import { assertOwnFile } from './own-file.ts';
import { probeRotations } from './rotation-tags.ts';
import {
  describeUploadError,
  failureCode,
  isAbort,
  throwIfAborted,
  uploadError,
} from './upload-errors.ts';
import { startUploadLease } from './upload-lease.ts';
import type { OnUploadFlowProgress } from './upload-progress.ts';
import { createWeddingProgress, type WeddingProgress } from './wedding-progress.ts';

/** Turns a media pool's film, or a ceremony's cameras, into a submitted cloud job. */

export interface WeddingClip {
  /** The clip's name in the job. */
  name: string;
  path: string;
  size: number;
  /** Sound, sent as it is; a clip without one is video. */
  role?: 'song1' | 'song2' | 'recorder';
}

export interface WeddingUpload {
  name: string;
  clips: WeddingClip[];
  settings?: JobSettings;
  onProgress?: OnUploadFlowProgress;
  /** Whoever cancels the upload ends its job too. */
  signal?: AbortSignal;
  /** Gets the job's id as soon as the job exists. */
  onJobCreated?: (jobId: string) => void;
}

const WORKERS = 8;
const ROUNDS = 4;
const ROUND_PAUSE_MS = 3_000;

/** The next round would meet the same file, or the same full disk. */
const FATAL_CODES: ReadonlySet<string | undefined> = new Set([
  'source_unreadable',
  'read_error',
  'disk_full',
]);

const probeDurations = async (paths: string[]): Promise<Record<string, number>> => {
  try {
    return (await desktopBridge()?.probeDurations(paths))?.durationsByPath ?? {};
  } catch {
    return {};
  }
};

/** The file to send for a clip: a video's small copy where one can be made. */
const prepareClip = async (
  { path, role, size }: WeddingClip,
  index: number,
  progress: WeddingProgress,
  /** Null for a clip whose progress does not count. */
  duration: number | null,
): Promise<string> => {
  const bridge = desktopBridge();
  if (role || !bridge) return path;
  const making =
    duration === null
      ? bridge.makeProxy(path)
      : bridge.makeProxy(path, (event) => progress.prepared(index, event), duration);
  const proxy = await making.catch(() => null);
  if (proxy?.ok === false && FATAL_CODES.has(proxy.code))
    throw uploadError(proxy.error || 'Source file is unavailable', proxy.code);
  await assertOwnFile(path, size);
  const prepared = proxy?.ok ? proxy.proxyPath : path;
  if (prepared !== path) {
    const stats = await bridge.getFileStats(prepared).catch(() => null);
    if (stats?.size) progress.expect(index, stats.size);
  }
  progress.ready(index);
  return prepared;
};

interface UploadRun {
  clips: WeddingClip[];
  prepare: (index: number) => Promise<string>;
  upload: (index: number, path: string) => Promise<void>;
  /** Files are prepared while earlier ones are still being sent. */
  overlapping: boolean;
  signal?: AbortSignal;
}

const uploadClips = async (run: UploadRun): Promise<void> => {
  const { clips, prepare, upload, overlapping, signal } = run;
  const messages = new Map<number, string>();
  let fatal: unknown = null;

  const runRound = async (indexes: number[]): Promise<number[]> => {
    const failed: number[] = [];
    const running = new Set<Promise<void>>();

    const note = (index: number, error: unknown) => {
      const name = clips[index]?.name || index;
      const message = errorMessage(error);
      const code = (error as { status?: number }).status ?? errorCode(error);
      messages.set(index, message);
      failed.push(index);
      if (FATAL_CODES.has(errorCode(error))) {
        console.error('Upload stopped:', name, code, message.slice(0, 300));
        fatal ??= error;
      } else console.warn(`upload failed: ${name}`, code, message.slice(0, 300));
    };
    const send = async (index: number, path: string) => {
      try {
        if (!fatal && !signal?.aborted) await upload(index, path);
      } catch (error) {
        note(index, error);
      }
    };
    const sendBeside = async (index: number, path: string) => {
      while (running.size >= WORKERS) await Promise.race(running);
      const sending = send(index, path).finally(() => running.delete(sending));
      running.add(sending);
    };

    await inParallel(indexes, WORKERS, async (index) => {
      if (fatal || signal?.aborted) return;
      try {
        const path = await prepare(index);
        await (overlapping ? sendBeside : send)(index, path);
      } catch (error) {
        note(index, error);
      }
      // Nobody waits for the others' files once the film cannot be made.
      if (fatal && !overlapping) throw fatal;
    });
    await Promise.all(running);
    throwIfAborted(signal);
    if (fatal) throw fatal;
    return failed;
  };

  let open = [...clips.keys()];
  for (let round = 1; round <= ROUNDS && open.length > 0; round++) {
    open = await runRound(open);
    if (open.length > 0) await pause(ROUND_PAUSE_MS);
  }
  if (open.length === 0) return;
  if (open.every((index) => /enoent/i.test(messages.get(index) ?? '')))
    throw uploadError('Source files are missing', 'files_missing');
  throw uploadError(
    `${open.length} files failed to upload after all retries.`,
    'upload_incomplete',
  );
};

/** Resolves with the job's id; what fails after the job exists is told in the user's words. */
export const uploadAndQueueWedding = async (wedding: WeddingUpload): Promise<string> => {
  const { name, clips, settings = {}, onProgress, signal } = wedding;
  const isCeremony = settings.mode === 'zaze';
  const sources = clips.filter(({ role }) => !role);
  const durations = isCeremony ? await probeDurations(sources.map(({ path }) => path)) : {};
  const rotations = sources.length > 0 ? await probeRotations(sources) : {};
  const files = clips.map((clip) => ({ name: clip.name, size: clip.size }));
  const newJob = { name, files, settings: { ...settings, ...rotations } };
  const { jobId, uploads } = await createJob(newJob, signal);
  wedding.onJobCreated?.(jobId);

  let ended = false;
  const progress = createWeddingProgress({
    clips: clips.map(({ size, role, path }) => ({
      size,
      isVideo: !role,
      duration: durations[path],
    })),
    bySeconds: isCeremony,
    // Files that were on their way when the run failed still report.
    report: (record) => ended || onProgress?.(record),
  });
  const stopLease = startUploadLease(jobId);
  try {
    await uploadClips({
      clips,
      signal,
      overlapping: isCeremony,
      prepare: (index) => {
        const clip = clips[index] as WeddingClip;
        return prepareClip(clip, index, progress, isCeremony ? (durations[clip.path] ?? 0) : null);
      },
      upload: async (index, path) => {
        const filename = uploads[index]?.filename || (clips[index] as WeddingClip).name;
        const onSent = (_pct: number, sent: { sent: number; total: number }) =>
          progress.sent(index, sent);
        await uploadJobFile(jobId, filename, 'video/mp4', path, onSent, signal);
        progress.uploaded(index);
      },
    });
    await handOverJob(jobId, [], signal);
  } catch (error) {
    ended = true;
    if (isAbort(error)) throw error;
    // Why it failed is told at once: a list that has the job as cancelled would come before.
    void cancelCloudJob(jobId, {
      origin: 'upload_error',
      reasonCode: 'ceremony_upload_failed',
      errorCode: failureCode(error),
    });
    throw codedError(describeUploadError(error), errorCode(error) ?? 'unknown', { jobId });
  } finally {
    stopLease();
  }
  onProgress?.({ phase: 'queued', fileIndex: clips.length, filesTotal: clips.length, pct: 100 });
  return jobId;
};
