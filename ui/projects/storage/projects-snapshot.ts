import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { isSoundProject } from '../../../common/projects/project-shapes.ts';
import { createdTime, timeOf } from '../../../common/projects/times.ts';
import { listOf, recordOf, text } from '../../../common/shape.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { readStored } from '../../shared/stored-json.ts';

/** The last projects home of an owner, so that the list shows at once after a reload. */
export interface ProjectsSnapshot {
  owner: string;
  projects: LegacyProject[];
  jobs: CloudJob[];
}

/** Another version may have written it; the lists themselves follow in a moment. */
const isSound = recordOf<ProjectsSnapshot>(
  {
    projects: listOf(isSoundProject),
    jobs: listOf(
      recordOf<CloudJob>({ jobId: text, name: text, status: text, settings: recordOf() }),
    ),
  },
  ['projects', 'jobs'],
);

type SnapshotStorage = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

const keyOf = (owner: string): string => `tovix.projects.snapshot.v1.${owner}`;

export const readProjectsSnapshot = (
  storage: SnapshotStorage,
  owner: string | null,
): ProjectsSnapshot | null => {
  if (!owner) return null;
  const snapshot = readStored<ProjectsSnapshot>(storage, keyOf(owner));
  return snapshot && isSound(snapshot) && snapshot.owner === owner ? snapshot : null;
};

/** About what a page's session may store in all. */
const MOST_CHARACTERS = 5_000_000;

/** Stops at the first item too many: dozens of full movies take a quarter of a second to write out. */
const shortList = (items: unknown[]): string | null => {
  const texts: string[] = [];
  let length = 0;
  for (const item of items) {
    const text = JSON.stringify(item);
    length += text.length;
    if (length > MOST_CHARACTERS) return null;
    texts.push(text);
  }
  return `[${texts.join()}]`;
};

export const clearProjectsSnapshot = (storage: SnapshotStorage, owner: string | null): void => {
  try {
    if (owner) storage.removeItem(keyOf(owner));
  } catch {
    // The snapshot ends with the page's session.
  }
};

/** Lists that do not fit are fetched anew after the reload; older ones would pass for current. */
export const writeProjectsSnapshot = (
  storage: SnapshotStorage,
  owner: string | null,
  projects: LegacyProject[],
  jobs: CloudJob[],
): void => {
  if (!owner || !Array.isArray(projects) || !Array.isArray(jobs)) return;
  const [projectsText, jobsText] = [shortList(projects), shortList(jobs)];
  clearProjectsSnapshot(storage, owner);
  if (projectsText === null || jobsText === null) return;
  const text = `{"owner":${JSON.stringify(owner)},"projects":${projectsText},"jobs":${jobsText}}`;
  try {
    storage.setItem(keyOf(owner), text);
  } catch {
    // There is none, then.
  }
};

/** Puts a project in its place among the newest first, unless the list knows a later save of it. */
export const upsertSnapshotProject = (
  projects: LegacyProject[],
  project: LegacyProject,
): LegacyProject[] => {
  if (!project?.id) return projects;
  const listed = projects.find(({ id }) => id === project.id);
  if (listed && timeOf(listed.savedAt) > timeOf(project.savedAt)) return projects;
  const others = projects.filter(({ id }) => id !== project.id);
  const place = others.findIndex((other) => createdTime(other) < createdTime(project));
  return others.toSpliced(place < 0 ? others.length : place, 0, project);
};

/** The same projects, each as it was saved last. */
export const withNewerProjects = (
  projects: LegacyProject[],
  listed: LegacyProject[],
): LegacyProject[] => {
  const known = new Map(listed.map((project) => [project.id, project]));
  return projects.map((project) => {
    const other = known.get(project.id);
    return other && timeOf(other.savedAt) > timeOf(project.savedAt) ? other : project;
  });
};
