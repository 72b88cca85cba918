import { create } from 'zustand';
import type { HdRenderRequest, HdRenderResult } from '../../../common/bridge/renders.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import type { MadeFilm, MadeSong } from '../../../common/films/made-film.ts';
import type { SelectedClipRow } from '../../../common/films/selected-clips.ts';
import { notedFiles, type SourceFile, withNotes } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { projectOfJob } from '../jobs/project-of-job.ts';
import { useProjectsAndJobs } from '../jobs/projects-and-jobs.ts';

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

const IDLE: HdRenderState = { phase: 'idle', jobId: null, pct: 0, outPath: null };

const FAILED = 'HD render failed.';

export const useHdRender = create<HdRenderState>(() => IDLE);

type Named = Partial<Pick<CloudJob, 'name' | 'settings'>>;

/** The clips of a job's film, as its project knows them. */
const clipsOf = (jobId: string, name = ''): SourceFile[] => {
  const project = projectOfJob(useProjectsAndJobs.getState().projects, { jobId, name });
  const { clips = {}, sources } = (!project?.type && project?.madeFilms?.[jobId]) || {};
  return withNotes(Object.values(clips), notedFiles(sources));
};

/**
 * Where a job's HD film lies, or will; the wedding's date makes its name. One of others' clips, which
 * their user took for the film's own at first, is none.
 */
export const hdOutputFor = async (jobId: string, { name, settings }: Named) => {
  const { weddingDate } = settings ?? {};
  const sources = clipsOf(jobId, name);
  const answer = await desktopBridge()
    ?.hdOutputPath(jobId, { weddingDate, projectName: name, sources })
    .catch(() => null);
  return answer?.ok ? answer : null;
};

/** For a timeline beside the film, which does without it. */
const timelineOf = async (job: CloudJob, songs: MadeSong[]): Promise<HdRenderRequest['xml']> => {
  if (!job.selectedClipsUrl) return null;
  const answer = await desktopBridge()
    ?.fetchJson(job.selectedClipsUrl)
    .catch(() => null);
  if (!answer?.ok || !Array.isArray(answer.data)) return null;
  return { selectedClips: answer.data as SelectedClipRow[], songs };
};

const render = async (job: CloudJob, url: string, made: MadeFilm): Promise<HdFilm> => {
  const { clips, songs, sources } = made;
  const place = await hdOutputFor(job.jobId, job);
  if (place?.exists) return { ok: true, outPath: place.outPath };
  const pathOf = (track: 1 | 2) => songs.find((song) => song.track === track)?.path ?? null;
  const bridge = desktopBridge();
  const stopHearing = bridge?.onRenderProgress(({ pct }) =>
    useHdRender.setState({ pct: pct || 0 }),
  );
  try {
    const plan = await bridge?.fetchJson(url);
    if (!plan?.ok || !plan.data)
      return { ok: false, code: 'bad_spec', error: "Couldn't load the HD recipe." };
    const film = await bridge?.renderFromSpec({
      clipMap: clips,
      sources,
      song1Path: pathOf(1),
      song2Path: pathOf(2),
      spec: plan.data,
      outPath: place?.outPath,
      xml: await timelineOf(job, songs),
    });
    return film ?? { ok: false, code: 'render_failed', error: FAILED };
  } catch (error) {
    return { ok: false, code: 'render_failed', error: errorMessage(error) || FAILED };
  } finally {
    stopHearing?.();
  }
};

let running: Promise<HdFilm> | null = null;

export const isHdRendering = (): boolean => running !== null;

/** A film that is there already is not made again; who asks for the one in hand waits for it. */
export const renderHdFromSpec = async (job: CloudJob, made: MadeFilm): Promise<HdFilm> => {
  const { jobId, renderSpecUrl } = job;
  if (!jobId || !renderSpecUrl || !desktopBridge())
    return { ok: false, code: 'unavailable', error: "HD recipe isn't available yet." };
  if (running && useHdRender.getState().jobId === jobId) {
    const film = await running;
    return film.ok ? film : { ok: false, code: 'render_failed', error: FAILED };
  }
  if (running) return { ok: false, code: 'busy', error: 'Another export is already in progress.' };

  useHdRender.setState({ phase: 'rendering', jobId, pct: 0, outPath: null });
  running = render(job, renderSpecUrl, made);
  const film = await running;
  running = null;
  if (film.ok) useHdRender.setState({ phase: 'done', pct: 100, outPath: film.outPath });
  else {
    console.error('[hdRender] render failed:', film.error || film.code);
    useHdRender.setState(IDLE);
  }
  return film;
};
