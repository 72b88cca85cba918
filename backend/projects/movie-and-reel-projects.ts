/*
 * Keeps projects as one JSON file each in two folders of the user data, and answers the channels
 * that save, list, load, rename and delete them. Who is signed in is asked anew for each call, and
 * `ownedFolder` ties that owner to the folder: saves pass through `prepare`, while load, rename
 * and delete start from `find`. The two folders differ in that only saves to `saved_projects` are
 * remembered in `lastSaves`, whose entries count as long as the file's stamp has not changed.
 */
import { existsSync, mkdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { FullMovieState } from '../../common/projects/full-movie-project.ts';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { createdTime } from '../../common/projects/times.ts';
import { isRecord } from '../../common/record.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite, clearAbandonedWork, fileStamp } from '../files/atomic-write.ts';
import { removeStudioEdits } from '../studio/studio-edits.ts';
import { customerData } from './customer-data.ts';
import { knownDamage, noteDamage } from './damaged-project.ts';
import { createPageEntries } from './page-entries.ts';
import { ownerFolder } from './project-disk-store.ts';
import { relinkProjectMedia } from './project-media-relink.ts';
import {
  localProjectPath,
  readOwnedLocalProject,
  readProjectFile,
} from './project-owner-policy.ts';

/**
 * The log gets the cause, the caller a sentence that can be shown. `parsedAt` is handed on to
 * `atomicWrite`: the stamp under which the file was last known to hold JSON, or undefined when
 * that is not known.
 */
const write = (file: string, json: string, parsedAt?: string | null): void => {
  try {
    atomicWrite(file, json, { parsedAt });
  } catch (cause) {
    console.error('[movie-and-reel-projects]', cause);
    throw new Error('Could not save the project. Check the available disk space and try again.', {
      cause,
    });
  }
};

/** What the next save must know of the last one, without reading megabytes again. */
interface LastSave extends Pick<LegacyProject, 'ownerId' | 'createdAt' | 'outputPath'> {
  /** Of the file: with another one somebody else has written it since. */
  stamp: string | null;
}

/**
 * It lies outside `ownedFolder` because that is made anew for each call. A rename or a delete does
 * not touch it: the file's stamp is then another one, and the entry no longer counts.
 */
const lastSaves = new Map<string, LastSave>();

const lastSaveOf = (file: string): LastSave | null => {
  const last = lastSaves.get(file);
  return last?.stamp === fileStamp(file) ? (last ?? null) : null;
};

/** One folder of projects, a file each, as one owner may use it. */
const ownedFolder = (folder: string, ownerId: string | null) => {
  // Null stands for a bad id, for nobody signed in and for a file that this owner cannot use. A
  // damaged file is null as well, which is how `delete` gets to `setAside`.
  const find = (id: unknown): { file: string; stored: LegacyProject } | null => {
    const file = localProjectPath(folder, id);
    const stored = file && ownerId ? readOwnedLocalProject(file, ownerId) : null;
    return file && stored ? { file, stored: stored as LegacyProject } : null;
  };
  /** What the list tells of a file: a damaged one is in it too, unless it is another owner's. */
  const listed = (id: string): LegacyProject | null => {
    const file = localProjectPath(folder, id);
    if (!file || !ownerId) return null;
    // A file that is already noted as damaged is not read again for each list.
    let damage = knownDamage(file);
    try {
      if (!damage) return readProjectFile(file, ownerId) as LegacyProject | null;
    } catch {
      damage = noteDamage(file);
    }
    // The owner of a damaged file may be unknown; then it is told to whoever is signed in.
    return damage.owner === undefined || damage.owner === ownerId ? damage.told : null;
  };
  /** A damaged file may still be of use to somebody: it leaves the list, not the disk. */
  const setAside = (id: unknown): boolean => {
    const file = localProjectPath(folder, id);
    // `listed` also keeps a sound file, and a damaged one of another owner, from being moved. With
    // its new ending the file no longer passes the `.json` filter of `list`.
    if (!file || !listed(id as string)?.isDamaged) return false;
    renameSync(file, `${file}.damaged`);
    return true;
  };
  return {
    find,

    /** Null refuses: nobody is signed in, or the id's file is another owner's or cannot be read. */
    prepare: <T extends LegacyProject | ProjectRecord>(id: unknown, data: T) => {
      const file = localProjectPath(folder, id);
      if (!file || !ownerId || !isRecord(data)) return null;
      const last = lastSaveOf(file);
      // What another owner saved last is not used; `find` then decides by the file itself.
      const stored = last?.ownerId === ownerId ? last : find(id)?.stored;
      // Nothing usable but a file in its place: going on would overwrite it. Without a file it is
      // simply a new project, and `stored` is undefined.
      if (!stored && existsSync(file)) return null;
      // `ownerId` comes after the spread, so an owner told in `data` cannot replace the signed-in
      // one.
      return { file, stored, payload: { ...customerData(data), ownerId } };
    },

    list: (): (LegacyProject & { id: string })[] => {
      if (!ownerId) return [];
      try {
        return clearAbandonedWork(folder)
          .filter((name) => name.endsWith('.json'))
          .map((name) => name.slice(0, -'.json'.length))
          .flatMap((id) => {
            // A record need not hold its own id; the file's name gives it.
            const stored = listed(id);
            return stored ? [{ id, ...stored }] : [];
          });
      } catch {
        return [];
      }
    },

    delete: (id: unknown): boolean => {
      try {
        const owned = find(id);
        if (owned) rmSync(owned.file);
        return owned !== null || setAside(id);
      } catch {
        return false;
      }
    },
  };
};

/** Full movies, reels and media-pool films, and highlights projects as they were kept before. */
export const movieAndReelProjectChannels: Feature = ({ folders, credentials }) => {
  // The folder is made once, but the owner is looked up in the returned function, since another
  // one may sign in while the application runs.
  const openFolder = (name: string) => {
    const folder = join(folders.userData, name);
    mkdirSync(folder, { recursive: true });
    return () => ownedFolder(folder, credentials.currentLocalProjectOwnerId());
  };
  const savedProjects = openFolder('saved_projects');
  const veloranProjects = openFolder('veloran_projects');

  // Takes the movie from the page's entry on the disk, so that a save need not carry it. It throws
  // when there is none, before `save` has touched the stored project.
  const movieUnder = (key: string): FullMovieState => {
    const ownerId = credentials.currentLocalProjectOwnerId() ?? '';
    const folder = ownerFolder(join(folders.userData, 'project-store'), ownerId);
    const text = createPageEntries(join(folder, 'state'), ownerId).read(key);
    if (text === null) throw new Error('The movie is not there');
    return JSON.parse(text).zaze;
  };

  /** What was written; null when it is refused. */
  const save = (id: string, data: LegacyProject): LegacyProject | null => {
    const prepared = savedProjects().prepare(id, data);
    if (!prepared) return null;
    const { file, stored, payload } = prepared;
    // One that is still to be made does not take the place of a film that is there.
    const hasFilm = payload.outputPath && !payload.outputPath.startsWith('draft://');
    if (!hasFilm && stored?.outputPath) payload.outputPath = stored.outputPath;
    // The stored time goes first, so a later save cannot move the project in the list. A first
    // save with `savedAt` 1000 and no `createdAt` gets 1000.
    payload.createdAt =
      stored?.createdAt || payload.createdAt || payload.savedAt || new Date().toISOString();
    // The stamp is looked up before the write, while it still belongs to the file that is about to
    // be replaced.
    write(file, JSON.stringify(payload, null, 2), lastSaveOf(file)?.stamp);
    const { ownerId, createdAt, outputPath } = payload;
    // Taken after the write, so the stamp is the new file's. If the write throws, the older entry
    // stays and still fits the older file.
    lastSaves.set(file, { ownerId, createdAt, outputPath, stamp: fileStamp(file) });
    return payload;
  };

  return {
    'save-project': (_caller, { id, data, returnSnapshot, movieKey }) => {
      const whole = movieKey ? { ...data, zaze: movieUnder(movieKey) } : data;
      const saved = save(id, whole as LegacyProject);
      if (!saved || !returnSnapshot) return saved !== null;
      // The movie came from the disk and is not sent back: the answer holds an empty `zaze` in its
      // place.
      return { ...saved, id, ...(movieKey && { zaze: {} }) } as LegacyProject;
    },
    'save-project-sync': (_caller, { id, data }) => save(id, data) !== null,

    'list-projects': () =>
      savedProjects()
        .list()
        .sort((a, b) => createdTime(b) - createdTime(a)),

    'load-project': (_caller, id, { listedAt } = {}) => {
      const stored = savedProjects().find(id)?.stored ?? null;
      const linked = relinkProjectMedia(stored);
      // The movie is left out only when the caller listed this very `savedAt` and relinking gave
      // back the same object; otherwise the copy the caller has could differ.
      const isListed = linked === stored && listedAt !== undefined && stored?.savedAt === listedAt;
      return isListed ? ({ ...stored, zaze: undefined } as unknown as LegacyProject) : linked;
    },

    'rename-project': (_caller, { id, name }) => {
      try {
        const owned = savedProjects().find(id);
        // `savedAt` stays as it was, as the content has not changed.
        if (owned) write(owned.file, JSON.stringify({ ...owned.stored, name }));
        return owned !== null;
      } catch {
        return false;
      }
    },

    'delete-project': (_caller, id) => {
      const isDeleted = savedProjects().delete(id);
      // Only after a successful delete: a refused id, such as another owner's, must keep its
      // edits.
      if (isDeleted) removeStudioEdits({ folders }, id);
      return isDeleted;
    },

    'save-veloran-project': (_caller, { id, data }) => {
      const prepared = veloranProjects().prepare(id, data);
      if (!prepared) return false;
      const { file, stored, payload } = prepared;
      const createdAt = stored?.createdAt || payload.createdAt || payload.savedAt || Date.now();
      write(file, JSON.stringify({ ...payload, createdAt }));
      return true;
    },

    'list-veloran-projects': () =>
      (veloranProjects().list() as ProjectRecord[]).sort(
        (a, b) => (Number(b.savedAt) || 0) - (Number(a.savedAt) || 0),
      ),

    'delete-veloran-project': (_caller, id) => veloranProjects().delete(id),
  };
};
