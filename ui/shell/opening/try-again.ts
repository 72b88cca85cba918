import { startSectionsGenerate } from '../../mediapool/generate.ts';
import { useMediaPool } from '../../mediapool/project.ts';
import { editMediaPool } from '../../mediapool/run.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { openSavedFilm, useOpenFilm } from '../open-film.ts';
import { openProject } from './open-project.ts';
import { beginOpening, endOpening } from './opens.ts';

/** The film that its project has on its board was made before: it is not the one that failed. */
const hasOtherFilm = async (id: string, { jobId }: CloudJob): Promise<boolean> => {
  if (!tovixProjectStorage.available) return false;
  await useOpenFilm.getState().flow?.project.saveMeanwhile();
  const films = await tovixProjectStorage.request({ op: 'list' });
  return films.some((film) => film.id === id && film.hasBoard && film.cloudJobId !== jobId);
};

/** Opens such a project where a new film is begun from. */
const openAtTags = async (id: string): Promise<void> => {
  const { flow: open } = useOpenFilm.getState();
  if (open?.project.isOf(id)) {
    await openProject(id);
    return open.steps.open('assign');
  }
  const still = beginOpening();
  await openSavedFilm(id, { still, step: 'assign' });
  endOpening(still);
};

/** For a film that failed, or was cancelled: its project goes on with making it. */
export const tryAgain = async (id: string, job: CloudJob): Promise<void> => {
  if (await hasOtherFilm(id, job)) return openAtTags(id);
  if (!(await openProject(id)) || useMediaPool.getState().id !== id) return;
  editMediaPool();
  await startSectionsGenerate();
};
