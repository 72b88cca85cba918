import { create } from 'zustand';
import type { HdRenderRequest, HdRenderResult } from '../../../common/bridge/renders.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import type { SelectedClipRow } from '../../../common/films/selected-clips.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { desktopBridge } from '../../bridge.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { projectOfJob } from '../jobs/project-of-job.ts';
import { useProjectsAndJobs } from '../jobs/projects-and-jobs.ts';
import { clipMapOf } from '../uploads/cloud-names.ts';

/** The service's films, made again in HD from the originals on this computer: one at a time. */

export interface HdRenderState {
  phase: 'idle' | 'rendering' | 'done';
  /** Of the film that is being made, or was made last. */
  jobId: string | null;
  /** 0 to 100. */
  pct: number;
  outPath: string | null;
}

export type HdFilm =
  | { ok: true; outPath: string }
  | Extract<HdRenderResult, { ok: false }>
  | { ok: false; code: 'unavailable' | 'busy'; error: string };

/** Where the originals are. */
export type HdSources = Pick<HdRenderRequest, 'clipMap' | 'song1Path' | 'song2Path'>;

const IDLE: HdRenderState = { phase: 'idle', jobId: null, pct: 0, outPath: null };

const FAILED = 'HD render failed.';

export const useHdRender = create<HdRenderState>(() => IDLE);

type Named = Partial<Pick<CloudJob, 'name' | 'settings'>>;

/** Where a job's HD film lies, or will; the wedding's date makes its name. */
export const hdOutputFor = async (jobId: string, { name, settings }: Named) => {
  const { weddingDate } = settings ?? {};
  const answer = await desktopBridge()
    ?.hdOutputPath(jobId, { weddingDate, projectName: name })
    .catch(() => null);
  return answer?.ok ? answer : null;
};

/** For a timeline beside the film, which does without it. */
const timelineOf = async (job: CloudJob): Promise<HdRenderRequest['xml']> => {
  if (!job.selectedClipsUrl) return null;
  const answer = await desktopBridge()
    ?.fetchJson(job.selectedClipsUrl)
    .catch(() => null);
  if (!answer?.ok || !Array.isArray(answer.data)) return null;
  const { songTrimStart, songTrimEnd, song2TrimStart, song2TrimEnd } = job.settings ?? {};
  return {
    selectedClips: answer.data as SelectedClipRow[],
    song1TrimStart: songTrimStart ?? 0,
    song1TrimEnd: songTrimEnd ?? 0,
    song2TrimStart: song2TrimStart ?? 0,
    song2TrimEnd: song2TrimEnd ?? 0,
  };
};

const render = async (job: CloudJob, url: string, sources: HdSources): Promise<HdFilm> => {
  const place = await hdOutputFor(job.jobId, job);
  if (place?.exists) return { ok: true, outPath: place.outPath };
  const bridge = desktopBridge();
  const stopHearing = bridge?.onRenderProgress(({ pct }) =>
    useHdRender.setState({ pct: pct || 0 }),
  );
  try {
    const plan = await bridge?.fetchJson(url);
    if (!plan?.ok || !plan.data)
      return { ok: false, code: 'bad_spec', error: "Couldn't load the HD recipe." };
    const film = await bridge?.renderFromSpec({
      ...sources,
      spec: plan.data,
      outPath: place?.outPath,
      xml: await timelineOf(job),
    });
    return film ?? { ok: false, code: 'render_failed', error: FAILED };
  } catch (error) {
    return { ok: false, code: 'render_failed', error: errorMessage(error) || FAILED };
  } finally {
    stopHearing?.();
  }
};

let running: Promise<HdFilm> | null = null;

/** A film that is there already is not made again; who asks for the one in hand waits for it. */
export const renderHdFromSpec = async (job: CloudJob, sources: HdSources): Promise<HdFilm> => {
  const { jobId, renderSpecUrl } = job;
  if (!jobId || !renderSpecUrl || !desktopBridge())
    return { ok: false, code: 'unavailable', error: "HD recipe isn't available yet." };
  if (running && useHdRender.getState().jobId === jobId) {
    const film = await running;
    return film.ok ? film : { ok: false, code: 'render_failed', error: FAILED };
  }
  if (running) return { ok: false, code: 'busy', error: 'Another export is already in progress.' };

  useHdRender.setState({ phase: 'rendering', jobId, pct: 0, outPath: null });
  running = render(job, renderSpecUrl, sources);
  const film = await running;
  running = null;
  if (film.ok) useHdRender.setState({ phase: 'done', pct: 100, outPath: film.outPath });
  else {
    console.error('[hdRender] render failed:', film.error || film.code);
    useHdRender.setState(IDLE);
  }
  return film;
};

/** Made or found, whatever became of them: the next start looks for them again. */
const tried = new Set<string>();
let isLooking = false;

const renderNext = async (): Promise<void> => {
  const { jobs, projects } = useProjectsAndJobs.getState();
  const waiting = jobs
    .filter(({ jobId, status, renderSpecUrl }) => {
      return status === 'done' && renderSpecUrl && !tried.has(jobId);
    })
    .sort((a, b) => timeOf(b.createdAt) - timeOf(a.createdAt));
  for (const job of waiting) {
    const { jobId } = job;
    const project = projectOfJob(projects, job);
    // A project of that name with a film of its own may be another couple's.
    const isTheirs = !project?.cloudJobId || project.cloudJobId === jobId;
    if (!project || project.type || !project.mpClips?.length || !isTheirs) continue;
    const place = await hdOutputFor(jobId, job);
    if (!place) continue;
    tried.add(jobId);
    if (place.exists) continue;
    const film = await renderHdFromSpec(job, {
      clipMap: clipMapOf(project.mpClips),
      song1Path: project.songPath ?? null,
      song2Path: project.song2Path ?? null,
    });
    // Somebody asked for another film while this one was looked up.
    if (!film.ok && film.code === 'busy') tried.delete(jobId);
    return;
  }
};

/** Makes the newest finished film that is not there in HD yet. */
export const renderNextHdInBackground = async (): Promise<void> => {
  if (running || isLooking || !desktopBridge()) return;
  isLooking = true;
  try {
    await renderNext();
  } catch (error) {
    console.warn('[hdRender] background render skipped:', errorMessage(error));
  } finally {
    isLooking = false;
  }
};

/** With every list of jobs that comes. */
export const followHdRenders = (): (() => void) =>
  useProjectsAndJobs.subscribe(({ jobs, projectsLoaded }, before) => {
    if (projectsLoaded && (jobs !== before.jobs || !before.projectsLoaded))
      void renderNextHdInBackground();
  });
