import { useEffect, useState } from 'react';
import type { MulticamCutList } from '../../../common/films/multicam-cut.ts';
import type { ChapterResult } from '../../../common/projects/full-movie-project.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import type { ShownCut } from '../screen/cuts.tsx';
import { useMulticam } from './context.ts';
import { loadCutPlan } from './cut-plan.ts';

const NONE: ShownCut[] = [];

/** The cuts of a finished film from several cameras, as the service made them; none until they are known. */
export const useCuts = ({ cloud, jobId }: ChapterResult): ShownCut[] => {
  const { cut } = useMulticam();
  const edlUrl = useProjectsAndJobs(({ jobs }) => jobs.find((job) => job.jobId === jobId)?.edlUrl);
  const [found, setFound] = useState({ jobId, cuts: NONE });
  useEffect(() => {
    if (!cloud || !edlUrl) return;
    let isShown = true;
    const show = async () => {
      const { edl, aliases } = await loadCutPlan(cut.getState());
      const cuts = (edl as MulticamCutList).flatMap(({ src, in: at, dur: length, black }) => {
        const file = black ? undefined : aliases[src];
        return file ? [{ file, at, length }] : [];
      });
      if (isShown) setFound({ jobId, cuts });
    };
    // The film is there all the same.
    show().catch(() => {});
    return () => {
      isShown = false;
    };
  }, [cloud, jobId, edlUrl, cut]);
  return found.jobId === jobId ? found.cuts : NONE;
};
