/*
 * Tries to render a finished ceremony on this computer, and gives null wherever the service's film
 * has to be taken instead. The job's project yields the original files, their aliases go to the
 * desktop bridge with the two fetched plans, and the progress comes back through a listener.
 * Checks run from cheap to costly: the job itself, a render in hand, the files on disk, then the
 * downloads.
 */
import { notedFiles, withNotes } from '../../../common/media/source.ts';
import { isFullMovie } from '../../../common/projects/legacy-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { LONGEST_LOOK_MS } from '../../media/files-online.ts';
import { findReplaced } from '../../media/offline-files.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { multicamAliasMap } from '../jobs/clip-aliases.ts';
import type { SavedFile } from '../jobs/job-actions.ts';
import { isFullMovieJob } from '../jobs/job-kinds.ts';
import { useProjectsAndJobs } from '../jobs/projects-and-jobs.ts';
import { pruneUntaggedFootage } from '../library/footage-library.ts';
import { revealInFolder } from './reveal.ts';

/** A ceremony's title without its date; "Ceremony" alone is none. */
export const ceremonyTitle = (name = ''): string => {
  // What stands before the first "·" counts: "Maya & Tom · dd.mm.yyyy" gives "Maya & Tom".
  const title = name.split('·')[0]?.trim() ?? '';
  // Only the start is matched, so "Ceremony", "ceremony Haifa" and a leading dd.mm.yyyy date with
  // a dash before the word all give an empty title.
  return /^(?:\d{2}\.\d{2}\.\d{4}\s*[-—]\s*)?ceremony(?:\s|$)/i.test(title) ? '' : title;
};

/** The originals of a ceremony, when the drive that holds them is connected, and not another wedding's. */
const originalsOf = async ({ jobId }: CloudJob) => {
  // The job may be noted on the project itself or within its zaze part; either one matches.
  const project = useProjectsAndJobs
    .getState()
    .projects.filter(isFullMovie)
    .find(({ cloudJobId, zaze }) => [cloudJobId, zaze?.cloudJobId].includes(jobId));
  const { cameras = [], audioFile, uploadedFiles = {}, sources } = project?.zaze ?? {};
  // The map noted for this very job wins; only without one is it worked out from the project's
  // present cameras and audio.
  const aliases =
    uploadedFiles[jobId] ?? multicamAliasMap(pruneUntaggedFootage(cameras), audioFile);
  const files = Object.values(aliases);
  const [first] = files;
  // The first file stands for the drive: no files, no answer or a size of 0 ends the search before
  // the longer look at all of them.
  const stats = first ? await desktopBridge()?.getFileStats(first) : null;
  if (!stats?.size) return null;
  const others = await findReplaced(withNotes(files, notedFiles(sources)), LONGEST_LOOK_MS);
  // A single replaced file rules out the whole local render.
  return others.size === 0 ? { files, aliases } : null;
};

/**
 * Renders a finished ceremony in full quality from the user's own files. "attached": it renders
 * already; null: that cannot be done here, the service's film must do.
 */
export const downloadWithLocalHd = async (
  job: CloudJob,
  onProgress: (pct: number) => void,
): Promise<SavedFile | 'attached' | null> => {
  const bridge = desktopBridge();
  const { jobId, edlUrl, syncUrl, name } = job;
  if (!bridge || !isFullMovieJob(job) || !edlUrl || !syncUrl) return null;
  // A status that cannot be read counts as no render running.
  const running = await bridge.zazeHdStatus().catch(() => null);
  // Another job's render in hand gives null, not a wait.
  if (running?.active) return running.jobId === jobId ? 'attached' : null;
  const originals = await originalsOf(job);
  if (!originals) return null;
  const [edl, sync] = await Promise.all([bridge.fetchJson(edlUrl), bridge.fetchJson(syncUrl)]);
  if (!edl.ok || !sync.ok) return null;

  // Listening starts after the last early return, so none of those leaves a listener behind.
  const stopHearing = bridge.onZazeHdProgress(({ pct = 0 }) => onProgress(pct));
  try {
    const made = (await bridge.zazeRenderHd({
      edl: edl.data,
      sync: sync.data,
      localFiles: originals.files,
      aliases: originals.aliases,
      title: ceremonyTitle(name),
      jobId,
    })) as { ok: boolean; outPath?: string; code?: string; error?: string };
    if (made.ok && made.outPath) {
      revealInFolder(made.outPath);
      return { ok: true, path: made.outPath };
    }
    // A cancelled render is told apart from a failed one, since null would send the caller on to
    // the service's film.
    if (made.code === 'cancelled') return { ok: false, cancelled: true };
    // Caught just below, so an answer without success ends in null like a rejected call.
    throw new Error(made.error);
  } catch (error) {
    console.warn('[hupa-download] local HD render failed, falling back to server file:', error);
    return null;
  } finally {
    stopHearing();
  }
};
