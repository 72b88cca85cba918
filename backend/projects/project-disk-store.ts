/*
 * Performs storage requests for one owner, inside a folder named by a hash of the owner's id. A
 * request enters through `run`, which first opens the projects and brings in older files if that
 * has not yet succeeded, and then calls the handler listed under the request's `op`. Whole
 * projects go to `projects`, keyed entries to `pageEntries`, and a film that arrives in pieces
 * gathers in `workingFilms` until it is written as an entry or saved as a project. Saving and
 * importing put the projects first and write the index after them.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type {
  DiskOperation,
  DiskOperations,
  DiskRequest,
  DiskValue,
  StorageEntry,
} from '../../common/projects/disk-store.ts';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import { FLOW_KEY, isProjectsListKey } from '../../common/projects/storage-keys.ts';
import { timeOf } from '../../common/projects/times.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { hashOf } from '../files/hash-of.ts';
import { isDiskError, readJson } from '../files/read-json.ts';
import { findFootage, type StoredFilm } from './footage-search.ts';
import { createHighlightsProjects } from './highlights-projects.ts';
import { assertAllowedKey, createPageEntries } from './page-entries.ts';
import { isValidProjectId, projectForOwner } from './project-owner-policy.ts';
import { createWorkingFilms } from './working-films.ts';

type StoreOperation = Exclude<DiskOperation, 'recover-full-movie'>;

export interface ProjectDiskStore {
  run<Op extends StoreOperation>(request: DiskRequest<Op>): DiskValue<Op>;
}

export const ownerFolder = (root: string, ownerId: string): string => join(root, hashOf(ownerId));

/** Runs one item of many: what it holds may be refused without harm to the others. */
const accepts = (what: string, take: () => void): boolean => {
  try {
    take();
    return true;
  } catch (error) {
    // A disk error concerns more than this one item, so it ends the whole run. During the import
    // of older files this leaves the marker unwritten, and the next request tries again.
    if (isDiskError(error)) throw error;
    console.error('[project-store]', `${what} was left out:`, error);
    return false;
  }
};

/** A damaged file hides only itself. */
const readIfSound = (file: string): unknown => {
  try {
    return readJson(file);
  } catch (error) {
    console.error('[project-store]', `${file} cannot be read:`, error);
    return null;
  }
};

/**
 * Where a project reaches the disk: the highlights projects and the page's entries of a signed-in
 * owner, in a folder of their own.
 */
export const createProjectDiskStore = (
  root: string,
  ownerId: string,
  legacyDirectory: string,
): ProjectDiskStore => {
  if (!ownerId) throw new Error('Sign in to open your projects.');
  const folder = ownerFolder(root, ownerId);
  const projects = createHighlightsProjects(folder, ownerId);
  const workingFilms = createWorkingFilms();
  const pageEntries = createPageEntries(join(folder, 'state'), ownerId);
  let isOpen = false;

  const importLegacyFile = (name: string): void => {
    const file = join(legacyDirectory, name);
    const { allowed, changed, data } = projectForOwner(readIfSound(file), ownerId);
    if (!allowed || !data.flow) return;
    // Claimed on disk too, or the next owner of this computer would import it as well.
    if (changed) atomicWrite(file, JSON.stringify(data));
    // A file without an id inside takes it from its name: `proj_1.json` becomes `proj_1`.
    const id = data.id || name.slice(0, -'.json'.length);
    const project = { ...data, id, ownerId } as ProjectRecord;
    if (projects.isNewer(project)) projects.put(project);
  };

  /** Projects were once files in a folder shared by all owners. */
  const importLegacyFiles = (): void => {
    const marker = join(folder, 'legacy-imported.json');
    if (existsSync(marker)) return;
    const names = existsSync(legacyDirectory) ? readdirSync(legacyDirectory) : [];
    for (const name of names) {
      if (!name.endsWith('.json') || !isValidProjectId(name.slice(0, -'.json'.length))) continue;
      accepts(`The older project ${name}`, () => importLegacyFile(name));
    }
    projects.writeIndex();
    // Written last, so that an import cut short has no marker and begins again; once it exists,
    // this owner's store no longer looks at the older folder.
    atomicWrite(marker, JSON.stringify({ importedAt: Date.now() }));
  };

  const migrateProjects = (value: string, isRepeated: boolean): void => {
    const list: unknown = JSON.parse(value);
    if (!Array.isArray(list)) throw new Error('Invalid saved projects');
    // Each project is tried before the list is judged: if the second of three is refused, the
    // first and third are still handled and the index written, and then the error below keeps the
    // entry unacknowledged.
    const taken = list.map((project: ProjectRecord | null) =>
      accepts('A project of the page', () => {
        if (!project?.id || !project.flow) throw new Error('Invalid saved project');
        // A list that holds a refused project comes again at every start.
        if (isRepeated && projects.wasDeleted(project.id)) return;
        if (projects.isNewer(project)) projects.put(project);
      }),
    );
    projects.writeIndex();
    if (taken.includes(false)) throw new Error('Invalid saved project');
  };

  const migrateEntry = ([key, value]: StorageEntry): void => {
    assertAllowedKey(key, ownerId);
    // The name covers both key and value, so the same key with a changed value gets a backup of
    // its own and counts as new, not repeated.
    const backup = join(folder, 'migration-backup', `${hashOf(key, value)}.json`);
    const isRepeated = existsSync(backup);
    if (!isRepeated) atomicWrite(backup, JSON.stringify({ key, value }));
    if (isProjectsListKey(key)) migrateProjects(value, isRepeated);
    else pageEntries.write(key, value);
    // The key is acknowledged only if the backup reads back with the same value; otherwise the
    // error makes `migrate` leave it out.
    if (readJson<{ value: string }>(backup)?.value !== value)
      throw new Error('Backup verification failed');
  };

  const storedFilms = (exceptKey?: string): StoredFilm[] => {
    const flowKeys = pageEntries
      .keys()
      .filter((key) => key.startsWith(FLOW_KEY) && key.endsWith(`.${ownerId}`))
      .filter((key) => key !== exceptKey);
    return [
      ...projects.list().map(({ id }) => ({
        name: id,
        file: projects.fileOf(id),
        read: () => projects.load(id)?.flow ?? null,
      })),
      ...flowKeys.map((key) => ({
        name: key,
        file: pageEntries.fileOf(key),
        read: () => JSON.parse(pageEntries.read(key) ?? 'null'),
      })),
    ];
  };

  const saveProject = (project: ProjectRecord): true => {
    projects.put(project);
    projects.writeIndex();
    return true;
  };

  /** A save that began before its user renamed the project still has the old name. */
  const withGivenName = <Facts extends Pick<ProjectRecord, 'id'>>(project: Facts): Facts => {
    const name = projects.givenName(project.id);
    return name === null ? project : { ...project, name, renamed: true };
  };

  const operations: {
    [Op in StoreOperation]: (request: DiskOperations[Op]['sent']) => DiskOperations[Op]['value'];
  } = {
    /** What is refused for its content is not acknowledged, and so stays in the page's storage. */
    migrate: ({ entries = [] }) =>
      entries
        .filter((entry) => accepts(`The page's entry ${entry?.[0]}`, () => migrateEntry(entry)))
        .map(([key]) => key),
    list: () => projects.list(),
    load: ({ id }) => projects.openProject(id),
    'finished-film': ({ id, jobId }) => projects.finishedFilm(id, jobId),
    save: ({ project }) => saveProject(withGivenName(project)),
    rename: ({ id, name }) => {
      const project = projects.load(id);
      // Goes past `withGivenName`, which would put an earlier given name back over the new one. An
      // id that loads nothing answers false and writes nothing.
      return project !== null && saveProject({ ...project, name, renamed: true });
    },
    delete: ({ id }) => {
      projects.delete(id);
      return true;
    },
    read: ({ key, savedAfter }) => {
      const text = pageEntries.read(key);
      if (text === null || savedAfter === undefined) return text;
      // Strictly later: with `savedAfter` 5000, an entry saved at 5000 answers null and one saved
      // at 5001 its text. Null therefore means either no entry or nothing newer.
      return timeOf(JSON.parse(text).savedAt) > savedAfter ? text : null;
    },
    write: ({ key, value }) => {
      workingFilms.forget(key);
      pageEntries.write(key, value);
      return true;
    },
    remove: ({ key }) => {
      workingFilms.forget(key);
      pageEntries.remove(key);
      return true;
    },
    'change-film': ({ key, ...change }) => {
      const isKnown = workingFilms.change(key, change);
      // While `hasMore` is set, only `workingFilms` has the change and the entry on disk keeps its
      // former text; the last piece writes the film in one go. A film that is not known writes
      // nothing and answers false.
      const json = isKnown && !change.hasMore ? workingFilms.read(key) : null;
      if (json !== null) pageEntries.write(key, json);
      return isKnown;
    },
    'save-film': ({ key, project, without }) => {
      const film = workingFilms.toSave(key, without);
      if (!film) return false;
      projects.putChanges({ ...withGivenName(project), flow: film.outline }, film.members);
      projects.writeIndex();
      return true;
    },
    keys: () => pageEntries.keys(),
    'find-footage': (request) => findFootage(storedFilms(request.exceptKey), request),
  };

  return {
    run: (request) => {
      if (!isOpen) {
        projects.open();
        importLegacyFiles();
        // Set only after both steps went through: if either throws, that request fails and the
        // next one starts them over.
        isOpen = true;
      }
      // Own properties only, or an `op` such as `toString` would find a function inherited from
      // the object's prototype.
      const operation = Object.hasOwn(operations, request.op) ? operations[request.op] : null;
      if (!operation) throw new Error('Invalid project operation');
      return (operation as (sent: typeof request) => DiskValue<typeof request.op>)(request);
    },
  };
};
