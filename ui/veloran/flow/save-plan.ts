import { boardOf } from '../../../common/films/film-board.ts';
import type { FlowState, StoredFlow } from '../../../common/films/flow.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import { asMade } from '../../film/model/as-made.ts';
import { stepIndexOf } from '../../film/model/steps.ts';
import { restoreFilm } from '../../film/record.ts';
import { storedFilm } from '../../film/saved-film.ts';
import { projectIdForJob } from '../../projects/library/flow-copies.ts';
import { weddingDateText } from '../../projects/library/wedding-date.ts';

/** What has to be written so that a film is in its project, and none that was there is lost. */

/** What a project's film leaves out: it belongs to the place where the film is worked on. */
export const ELSEWHERE: (keyof FlowState)[] = [
  'chapterStorageId',
  'sharedModeRevision',
  'sharedMovieId',
  'sharedOfferedPaths',
];

const projectFlow = (film: FlowState): StoredFlow => {
  const flow = storedFilm(film);
  for (const name of ELSEWHERE) delete flow[name];
  return flow;
};

export const weddingOf = ({ id, weddingId }: Pick<ProjectRecord, 'id' | 'weddingId'>): string =>
  weddingId ?? id;

/** A project's film as a project of its own: the one that was made anew takes its place. */
export const replacedProject = (
  project: ProjectRecord,
  projects: ProjectIndexEntry[],
): ProjectRecord | null => {
  const film = asMade(restoreFilm(project.flow));
  const { cloudJobId, drafts } = film;
  if (!cloudJobId || drafts.length === 0) return null;
  // The film that was made anew may be called so itself.
  const anew = { id: project.id, cloudJobId: null };
  const id = projectIdForJob(cloudJobId, [...projects, anew]);
  return {
    ...project,
    id,
    weddingId: weddingOf(project),
    // It was left on the step where the new film was asked for.
    flow: projectFlow({ ...film, projectId: id, stepIndex: stepIndexOf('grid') }),
  };
};

/**
 * A film that was left while it was on its way was saved apart from the one before it. Finished in
 * its own project, it would stand in the list twice.
 */
const leftCopyOf = (
  { projectId, cloudJobId, review }: FlowState,
  projects: ProjectIndexEntry[],
): string | undefined => {
  if (!review || !cloudJobId) return undefined;
  const isLeftCopy = (other: ProjectIndexEntry) =>
    other.cloudJobId === cloudJobId && !other.hasBoard && other.id !== projectId;
  return projects.find(isLeftCopy)?.id;
};

/** What a project keeps beside its film. */
export type Surroundings = Pick<ProjectRecord, 'boardLayout' | 'poolSections'>;

export const projectOf = (
  state: FlowState,
  known: ProjectIndexEntry | undefined,
  surroundings: Surroundings,
): ProjectRecord => ({
  id: state.projectId,
  name: known?.renamed ? known.name : weddingDateText(state.weddingDate),
  renamed: known?.renamed,
  savedAt: Date.now(),
  createdAt: known?.createdAt ?? Date.now(),
  weddingId: known?.weddingId,
  filesCount: state.files.length,
  hasBoard: Boolean(state.review),
  flow: projectFlow(state),
  ...surroundings,
});

export const hasNothing = ({ songs, files }: FlowState): boolean =>
  songs.length + files.length === 0;

const ownEntry = ({ projectId }: FlowState, projects: ProjectIndexEntry[]) =>
  projects.find(({ id }) => id === projectId);

/** A film that lost its board, by a fresh start for one, must not take it from the project too. */
export const losesBoard = (state: FlowState, projects: ProjectIndexEntry[]): boolean =>
  ownEntry(state, projects)?.hasBoard === true && !state.review;

/** Another film of the same project is there, and its board was made of another job. */
const replacesFilm = (state: FlowState, projects: ProjectIndexEntry[]): boolean => {
  const known = ownEntry(state, projects);
  return known?.hasBoard === true && state.review !== null && known.cloudJobId !== state.cloudJobId;
};

/** The plan depends on the project as it is. */
export const changesBoard = (state: FlowState, projects: ProjectIndexEntry[]): boolean =>
  losesBoard(state, projects) || replacesFilm(state, projects);

/** What goes on without the board, beside the board that the project has. */
const besideBoard = (project: ProjectRecord, now: ProjectRecord): ProjectRecord => {
  const { savedAt, flow } = now;
  // The film that is on its way has a project of its own once it is left.
  if (flow.cloudJobId)
    return { ...project, savedAt, flow: { ...project.flow, dupScan: flow.dupScan } };
  return { ...now, hasBoard: true, flow: { ...flow, ...boardOf(project.flow) } };
};

interface Known {
  projects: ProjectIndexEntry[];
  /** The film's project as it is, where it changes its board. */
  before: ProjectRecord | null;
  surroundings: Surroundings;
}

interface SavePlan {
  /** To be written first: the project's film so far, as one of its own. */
  replaced: ProjectRecord | null;
  /** Where the film tells of it from now on. */
  earlierFilm: FlowState['earlierFilm'];
  project: ProjectRecord;
  /** It has the board of the film before: the film alone does not tell it. */
  isMixed: boolean;
  /** To be deleted once the project is written. */
  copy: string | undefined;
}

export const planSave = (state: FlowState, { projects, before, surroundings }: Known): SavePlan => {
  const isReplaced = replacesFilm(state, projects);
  const replaced = isReplaced && before ? replacedProject(before, projects) : null;
  const { id, flow } = replaced ?? {};
  const earlierFilm = id
    ? { projectId: id, jobId: flow?.cloudJobId, rounds: flow?.drafts?.length ?? 0 }
    : state.earlierFilm;
  const now = projectOf({ ...state, earlierFilm }, ownEntry(state, projects), surroundings);
  // Its row stands where it was made, and the one before keeps its own time.
  if (isReplaced) now.createdAt = Date.now();
  const isMixed = before !== null && !isReplaced;
  return {
    ...{ replaced, earlierFilm },
    project: isMixed ? besideBoard(before, now) : now,
    isMixed,
    copy: leftCopyOf(state, projects),
  };
};
