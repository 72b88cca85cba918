import type { StoredFlow } from '../../../common/films/flow.ts';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { stepIndexOf } from '../../film/model/steps.ts';

/** One film may be stored several times: with its project, in its chapter, by an older version. */

export const hasPath = (entries: ({ path?: string } | null)[] | null | undefined): boolean =>
  (entries ?? []).some((entry) => entry?.path);

const roundsOf = ({ drafts }: StoredFlow): number => drafts?.length ?? 0;

/** The copy with the most rounds; of equal ones the first. */
const bestCopy = (flow: StoredFlow, copies: StoredFlow[]): StoredFlow => {
  const most = copies.reduce((best, copy) => (roundsOf(copy) > roundsOf(best) ? copy : best), flow);
  if (roundsOf(most) > 0) return most;
  return copies.find(({ files }) => files?.length) ?? flow;
};

const settled = (flow: StoredFlow): StoredFlow => {
  if (flow.review) {
    const hasRounds = roundsOf(flow) > 0;
    return {
      ...flow,
      generateState: hasRounds ? 'done' : 'running',
      stepIndex: stepIndexOf('grid'),
      initialRoundPreparedJobId: hasRounds ? flow.cloudJobId : null,
    };
  }
  return flow.cloudJobId ? flow : { ...flow, generateState: 'idle' };
};

/** A film as the best of its copies knows it; copies of other cloud jobs do not count. */
export const mergeFlowSnapshots = (
  flow: StoredFlow,
  candidates: (StoredFlow | null | undefined)[] = [],
): StoredFlow => {
  const copies = candidates.filter(
    (copy): copy is StoredFlow => Boolean(flow.cloudJobId) && copy?.cloudJobId === flow.cloudJobId,
  );
  const chosen = bestCopy(flow, copies);
  const merged = { ...flow, ...chosen };
  if (!hasPath(chosen.files) && flow.files?.length) merged.files = flow.files;
  if (!hasPath(chosen.songs) && flow.songs?.length) merged.songs = flow.songs;
  return settled(merged);
};

/**
 * For the film of a job that its project cannot hold: the project keeps another one. Who made a film
 * anew of such a one has put it under that id, and it keeps it.
 */
export const projectIdForJob = (
  jobId: string,
  projects: Pick<ProjectIndexEntry, 'id' | 'cloudJobId'>[],
): string => {
  const isTaken = (id: string) =>
    projects.some((other) => other.id === id && other.cloudJobId !== jobId);
  let id = `proj_${jobId.slice(-8)}`;
  while (isTaken(id)) id += '_before';
  return id;
};
