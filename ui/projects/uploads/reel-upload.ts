/*
 * Gathers the chosen footage, gives each file a name of its own, sorts the files by time of
 * capture and creates a cloud job for them. Small copies are then made and sent side by side
 * through a queue, and the job is handed over when the last one has arrived. An error after the
 * job exists cancels that job, unless it was ended elsewhere, and goes on to the caller. `brought`
 * remembers the jobs that this page has in hand, which tells a reel left behind by an earlier page
 * from one still being sent.
 */
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import { desktopBridge } from '../../bridge.ts';
import { type CloudJob, cancelCloudJob, getJob } from '../../service/jobs.ts';
import { getUserId } from '../../service/session.ts';
import { baseName } from '../../shared/base-name.ts';
import { createWorkQueue, inParallel } from '../../shared/in-parallel.ts';
import { sortByCapture } from '../library/capture-order.ts';
import { createJob, handOverJob, uploadJobFile } from './job-files.ts';
import { noteReelClip, reelClipOf } from './reel-clips.ts';
import { probeRotations } from './rotation-tags.ts';
import { describeUploadError, throwIfAborted } from './upload-errors.ts';
import { startUploadLease } from './upload-lease.ts';

/** Turns chosen files and folders into a submitted reel of a template. */

export interface ReelUpload {
  templateId: string;
  selection: { files: string[]; dirs: string[] };
  projectName: string;
  /**
   * 'uploading' is first told when one file has arrived, with `done` running from 1 to `total`;
   * the other phases carry no `done`.
   */
  onPhase?: (
    phase: 'creating' | 'uploading' | 'submitting',
    details: { done?: number; total: number },
  ) => void;
}

interface ReelFile {
  name: string;
  path: string;
}

/**
 * Counted after the folders are read: one folder with three files is enough.
 */
const FEWEST_FILES = 3;
/**
 * Holds for copying and for sending separately, so up to six files are in hand at once.
 */
const WORKERS = 3;

/**
 * Calls itself for each folder within and keeps the order of the listings. One folder that cannot
 * be read fails the whole search.
 */
const filesBelow = async (bridge: DesktopBridge, folder: string): Promise<ReelFile[]> => {
  const entries = await bridge.listDirectory(folder);
  const found = await Promise.all(
    entries.map(({ name, path, isDirectory }) =>
      isDirectory ? filesBelow(bridge, path) : [{ name, path }],
    ),
  );
  return found.flat();
};

/** Repeated names, whatever their letters' case, get a number before their extension. */
export const uniqueReelNames = (files: ReelFile[]): ReelFile[] => {
  const taken = new Set<string>();
  return files.map(({ name, path }) => {
    const dot = name.lastIndexOf('.');
    // A dot in first place starts no extension: a second `.mov` becomes `.mov_2`.
    const [stem, extension] = dot > 0 ? [name.slice(0, dot), name.slice(dot)] : [name, ''];
    let free = name;
    // Of A.mp4, a.mp4 and a.mp4 the second becomes a_2.mp4; the third finds that taken too and
    // becomes a_3.mp4.
    for (let counter = 2; taken.has(free.toLowerCase()); counter++)
      free = `${stem}_${counter}${extension}`;
    taken.add(free.toLowerCase());
    return { name: free, path };
  });
};

/** Makes the small copies and sends each as soon as it is there. */
const uploadFiles = async (
  bridge: DesktopBridge,
  jobId: string,
  files: ReelFile[],
  onUploaded: (done: number) => void,
): Promise<void> => {
  const proxies = createWorkQueue<ReelFile>();
  const failures: unknown[] = [];
  let done = 0;

  /** After a first failure nobody takes up new work, but what was begun is ended. */
  const unlessFailed = (work: (file: ReelFile) => Promise<void>) => async (file: ReelFile) => {
    // The uploaders still take files from the queue after a failure, but drop them here.
    if (failures.length > 0) return;
    try {
      await work(file);
    } catch (error) {
      failures.push(error);
    }
  };
  const prepare = unlessFailed(async ({ name, path }) => {
    const proxy = await bridge.makeProxy(path);
    if (!proxy.ok) {
      const isUnreadable = proxy.code === 'source_unreadable';
      const reason = isUnreadable ? describeUploadError(proxy) : proxy.error || 'unknown';
      throw new Error(`Proxy failed for ${name}: ${reason}`);
    }
    // The copy keeps the name under which the job lists its original; only the path changes.
    proxies.add({ name, path: proxy.proxyPath });
  });
  const upload = unlessFailed(async ({ name, path }) => {
    await uploadJobFile(jobId, name, 'video/mp4', path);
    done += 1;
    onUploaded(done);
  });
  const uploader = async () => {
    for (let file = await proxies.take(); file; file = await proxies.take()) await upload(file);
  };

  // Started before there is any copy, and not awaited yet: the copies that they wait for are made
  // by the next line.
  const uploaders = Promise.all(Array.from({ length: WORKERS }, uploader));
  await inParallel(files, WORKERS, prepare);
  // Reached after a failure too, as `prepare` never rejects. Without it the uploaders would wait
  // for more copies for ever.
  proxies.close();
  await uploaders;
  if (failures.length > 0) throw failures[0];
};

/** Jobs whose files this page sends, or has sent. */
const brought = new Set<string>();

/** Begun on this computer, and nobody sends its files any more. */
export const isInterruptedReel = ({ jobId, status }: CloudJob): boolean =>
  status === 'awaiting_upload' && reelClipOf(jobId) !== undefined && !brought.has(jobId);

/** Cancelled or deleted in a list: the service then refuses what is still sent. */
const wasEnded = (jobId: string): Promise<boolean> =>
  getJob(jobId).then(
    ({ status }) => status === 'cancelled',
    ({ status }) => status === 404,
  );

export const uploadAndQueueReel = async (reel: ReelUpload): Promise<string> => {
  const { templateId, selection, projectName, onPhase } = reel;
  const bridge = desktopBridge();
  if (!bridge) throw new Error('Upload proxy engine is unavailable');
  const owner = getUserId();
  // Nothing but a log-out ends it: the next account would get the reel.
  const signal = {
    // Compared anew at each reading, so that a log-out under way is noticed.
    get aborted() {
      return getUserId() !== owner;
    },
  };
  const chosen = selection.files.map((path) => ({ name: baseName(path), path }));
  const listed = await Promise.all(selection.dirs.map((folder) => filesBelow(bridge, folder)));
  // Names are settled before the job is created, because its list and each later transfer must
  // agree on them.
  const gathered = uniqueReelNames([...chosen, ...listed.flat()]);
  const total = gathered.length;
  if (total < FEWEST_FILES)
    throw new Error('The selected footage has too few video files for a reel');

  // The service tells the day in the order in which it gets the files.
  const times = await bridge.getCaptureTimes(gathered.map(({ path }) => path)).catch(() => ({}));
  const files = sortByCapture(gathered, times);
  const sizeOf = async (path: string) => (await bridge.statFile(path).catch(() => null))?.size ?? 0;
  // Read after sorting, so that one index fits both lists. They are the sizes of the originals; 0
  // stands for a file that could not be measured.
  const sizes = await Promise.all(files.map(({ path }) => sizeOf(path)));
  onPhase?.('creating', { total });
  const newJob = {
    name: projectName,
    files: files.map(({ name }, index) => ({ name, size: sizes[index] ?? 0 })),
    settings: {
      mode: 'reel' as const,
      reelTemplateId: templateId,
      clientProjectId: `reel-${Date.now().toString(36)}`,
      ...(await probeRotations(files)),
    },
  };
  const { jobId } = await createJob(newJob, signal);
  // A noted clip without this mark would make the job pass for an interrupted one.
  brought.add(jobId);
  if (files[0]) noteReelClip(jobId, { path: files[0].path, bytes: sizes[0] });
  const stopLease = startUploadLease(jobId);
  try {
    await uploadFiles(bridge, jobId, files, (done) => onPhase?.('uploading', { done, total }));
    onPhase?.('submitting', { total });
    await handOverJob(jobId);
    return jobId;
  } catch (error) {
    // Asked before cancelling, since a job that was cancelled or deleted elsewhere needs no second
    // end. If the question itself fails otherwise than with 404, the job counts as still alive.
    const aborted = await wasEnded(jobId);
    if (!aborted)
      await cancelCloudJob(jobId, { origin: 'upload_error', reasonCode: 'reel_upload_failed' });
    brought.delete(jobId);
    throwIfAborted({ aborted });
    throw error;
  } finally {
    // Also reached when a call to the service in the catch block fails.
    stopLease();
  }
};
