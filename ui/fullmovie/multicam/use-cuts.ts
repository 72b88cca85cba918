import { useEffect, useState } from 'react';
import type { MulticamCutList } from '../../../common/films/multicam-cut.ts';
import type { ChapterResult } from '../../../common/projects/full-movie-project.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import type { ShownCut } from '../screen/cuts.tsx';
import { useMulticam } from './context.ts';
import { loadCutPlan } from './cut-plan.ts';

interface FilmCuts {
  cuts: ShownCut[];
  /** Seconds of the film: also those that no camera filmed. */
  length: number;
}

const NONE: FilmCuts = { cuts: [], length: 0 };

/** The cuts of a finished film from several cameras, as the service made them; none until they are known. */
export const useCuts = ({ cloud, jobId }: ChapterResult): FilmCuts => {
  const { cut } = useMulticam();
  const edlUrl = useProjectsAndJobs(({ jobs }) => jobs.find((job) => job.jobId === jobId)?.edlUrl);
  const [found, setFound] = useState({ jobId, film: NONE });
  useEffect(() => {
    if (!cloud || !edlUrl) return;
    let isShown = true;
    const show = async () => {
      const { edl, aliases } = await loadCutPlan(cut.getState());
      const segments = edl as MulticamCutList;
      const cuts = segments.flatMap(({ src, in: at, dur: length, black }) => {
        const file = black ? undefined : aliases[src];
        return file ? [{ file, at, length }] : [];
      });
      const length = segments.reduce((total, { dur }) => total + dur, 0);
      if (isShown) setFound({ jobId, film: { cuts, length } });
    };
    // The film is there all the same.
    show().catch(() => {});
    return () => {
      isShown = false;
    };
  }, [cloud, jobId, edlUrl, cut]);
  return found.jobId === jobId ? found.film : NONE;
};
