/*
 * Waits for the first loaded project list, takes the media-pool project saved last, and shows a
 * notice with a button to open it if its job is still awaited or has failed. Opening that project
 * in any way takes the notice back, and so does the function that is returned.
 */
import type { MediaPoolProject } from '../../../common/projects/media-pool-project.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { addToast, dismissToast } from '../../kit/toasts.tsx';
import { useMediaPool } from '../../mediapool/project.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { openProject } from './open-project.ts';

const NOTICE_MS = 20_000;

/** Who left while a media-pool film was made, or its footage went up, hears where it is. */
export const tellOfUnfinishedPool = (): (() => void) => {
  const stops: (() => void)[] = [];
  const stop = (): void => {
    for (const end of stops.splice(0)) end();
  };
  const look = (): void => {
    const { projects, projectsLoaded } = useProjectsAndJobs.getState();
    if (!projectsLoaded) return;
    // This also ends the subscription to the list, which is among the stops, so later changes of
    // the list raise no second notice.
    stop();
    const pools = projects.filter(({ type }) => !type) as (MediaPoolProject & { id?: string })[];
    const [last] = pools.sort((a, b) => timeOf(b.savedAt) - timeOf(a.savedAt));
    const isUnfinished = last?.awaitedJobId || last?.failure;
    if (!isUnfinished || useMediaPool.getState().id === last.id) return;
    const notice = addToast({
      message: 'Your last media-pool film is not finished yet.',
      action: { label: 'Open', onClick: () => void openProject(last.id) },
      durationMs: NOTICE_MS,
    });
    stops.push(
      () => dismissToast(notice),
      useMediaPool.subscribe(({ id }) => id === last.id && stop()),
    );
  };
  // Pushed before the first look, so that a list that is already loaded can end it.
  stops.push(useProjectsAndJobs.subscribe(look));
  look();
  return stop;
};
