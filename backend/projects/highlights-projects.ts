import { existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { Song } from '../../common/films/songs.ts';
import type { ProjectIndexEntry, ProjectRecord } from '../../common/projects/highlights-project.ts';
import { isRecord } from '../../common/record.ts';
import { number, recordOf, text } from '../../common/shape.ts';
import { atomicWrite, clearAbandonedWork, fileStamp } from '../files/atomic-write.ts';
import { type EncodeJson, withJson } from '../files/encode-json.ts';
import { hashOf } from '../files/hash-of.ts';
import { isDiskError, readJson } from '../files/read-json.ts';
import { createFinishedFilms } from './finished-films.ts';
import { createKeptStates, lastKeptState } from './kept-states.ts';
import { parseFilm } from './parse-film.ts';
import { relinkProjectMedia } from './project-media-relink.ts';
import { isValidProjectId } from './project-owner-policy.ts';
import type { FilmOutline } from './working-films.ts';

/** Of a film that is handed over apart, a project has what it is listed by. */
type OutlinedProject = Omit<ProjectRecord, 'flow'> & { flow: FilmOutline };

interface StampedEntry extends ProjectIndexEntry {
  /** The project file's stamp when the entry was made of it. */
  fileStamp: string | null;
}

const indexEntry = (record: OutlinedProject, stamp: string | null): StampedEntry => ({
  id: record.id,
  name: record.name,
  renamed: record.renamed,
  savedAt: record.savedAt,
  createdAt: record.createdAt,
  filesCount: record.filesCount,
  weddingId: record.weddingId,
  hasBoard: Boolean(record.flow.review),
  cloudJobId: record.flow.cloudJobId || null,
  projectId: record.flow.projectId || record.id,
  firstClip: record.flow.files?.[0]?.path ?? null,
  firstClipBytes: record.flow.files?.[0]?.bytes,
  lastMovie: record.flow.drafts?.at(-1)?.moviePath ?? null,
  fileStamp: stamp,
});

const damagedEntry = (id: string, stamp: string): StampedEntry => ({
  id,
  isDamaged: true,
  ...{ hasBoard: false, cloudJobId: null, projectId: id, firstClip: null, lastMovie: null },
  fileStamp: stamp,
});

/** A film's members, each itself or as its JSON. */
type FilmToWrite = { [Name in keyof StoredFlow]: unknown };

interface Serialised {
  json: Buffer[];
  /** A new `savedAt` alone leaves it as it is. */
  contentHash: string;
}

const serialise = (record: object, encode: EncodeJson): Serialised => {
  const json: Buffer[] = [];
  const content: Buffer[] = [];
  for (const [key, value] of Object.entries(record)) {
    if (value === undefined) continue;
    const name = Buffer.from(`${JSON.stringify(key)}:`);
    const isLarge = typeof value === 'object' && value !== null;
    const member = [name, ...(isLarge ? encode(value) : [Buffer.from(JSON.stringify(value))])];
    for (const parts of key === 'savedAt' ? [json] : [json, content]) {
      parts.push(Buffer.from(parts.length === 0 ? '{' : ','), ...member);
    }
  }
  const end = Buffer.from('}');
  return { json: [...json, end], contentHash: hashOf(...content, end) };
};

interface StoredProject {
  record: ProjectRecord;
  /** The file's, before it was read. */
  stamp: string | null;
  /** Null when it was damaged, and read from the copy before it. */
  text: string | null;
}

/** A project that was opened is looked at for its first save when the page has it. */
const OPENED_MS = 100;

/** In a project as it is written, after the members before it. */
const SAVED_AT = /^(\{(?:"\w+":(?:"(?:[^"\\]|\\.)*"|\w+),)*?)"savedAt":\d+,/;

const hasPath = (song: Partial<Song>): boolean => Boolean(song?.path);

/** What the next save must know of the last one, without reading it again. */
interface LastSave {
  stamp: string | null;
  /** Null where it was not looked for. */
  contentHash: string | null;
  cloudJobId: unknown;
  songs: Partial<Song>[];
}

const lastSaveOf = (
  { flow }: OutlinedProject,
  stamp: string | null,
  contentHash: string | null,
): LastSave => ({
  stamp,
  contentHash,
  cloudJobId: flow.cloudJobId,
  songs: structuredClone(flow.songs ?? []),
});

/** A flow that comes back from the cloud names its songs without their paths: the stored ones stay. */
const withKnownSongs = (project: OutlinedProject, previous: LastSave | null): OutlinedProject => {
  const { flow } = project;
  const songs = flow.songs ?? [];
  const sameJob = Boolean(flow.cloudJobId) && flow.cloudJobId === previous?.cloudJobId;
  if (!sameJob || songs.length === 0 || songs.some(hasPath) || !previous?.songs.some(hasPath))
    return project;
  return { ...project, flow: { ...flow, songs: previous.songs } };
};

/** Earlier states are packed when the application has started, so many bytes of them each time. */
const PACKED_AT_START = 1e9;
const STARTED_MS = 30_000;

const entryShape = recordOf<StampedEntry>({
  name: text,
  savedAt: number,
  createdAt: number,
  filesCount: number,
  cloudJobId: text,
  projectId: text,
  firstClip: text,
  firstClipBytes: number,
  lastMovie: text,
  weddingId: text,
});

/** Entries of earlier versions do not tell the last film, and were made of whatever the file held. */
const isSoundEntry = (id: string, entry: StampedEntry): boolean =>
  entry.id === id && entry.lastMovie !== undefined && entryShape(entry);

/** The highlights projects of one owner: a file each, an index, and every revision for good. */
export const createHighlightsProjects = (root: string, ownerId: string) => {
  const projects = join(root, 'projects');
  const revisions = join(root, 'project-history');
  const completed = join(root, 'completed-history');
  const keptStates = createKeptStates([revisions, completed]);
  const finishedFilms = createFinishedFilms(completed, revisions);
  const indexFile = join(root, 'index.json');
  const index = new Map<string, StampedEntry>();
  const lastSaves = new Map<string, LastSave>();
  let indexParsedAt: string | null = null;

  const fileOf = (id: string): string => {
    if (!isValidProjectId(id)) throw new Error('Invalid project id');
    return join(projects, `${id}.json`);
  };

  const readOrRecover = (
    id: string,
    parse: (text: string) => ProjectRecord,
  ): ProjectRecord | null => {
    try {
      return readJson<ProjectRecord>(fileOf(id), parse);
    } catch (error) {
      const kept = isDiskError(error) ? null : lastKeptState(join(revisions, id), parse);
      if (!kept) throw error;
      console.error('[project-store]', `${id} is damaged with its copy, an earlier state opens`);
      return kept;
    }
  };

  const read = (id: string): StoredProject | null => {
    const file = fileOf(id);
    const stamp = fileStamp(file);
    const texts: string[] = [];
    const parse = (text: string) => {
      texts.push(text);
      return parseFilm(text);
    };
    const record = readOrRecover(id, parse);
    if (!record || (record.ownerId && record.ownerId !== ownerId)) return null;
    const [text = '', copyBefore] = texts;
    return {
      record: relinkProjectMedia(record),
      stamp,
      text: copyBefore === undefined ? text : null,
    };
  };

  const load = (id: string): ProjectRecord | null => read(id)?.record ?? null;

  /** Of a project that is kept as it is, as every save leaves it: told without making it anew. */
  const keptHash = (id: string, text: string, { flow }: ProjectRecord): string | null => {
    const [start = '', before = ''] = SAVED_AT.exec(text) ?? [];
    const contentHash = hashOf(before, text.slice(start.length));
    const state = join(revisions, id, `${contentHash}.json`);
    const [states = [], rounds = []] = [revisions, completed].map((folder) =>
      clearAbandonedWork(join(folder, id))
        .filter((name) => name.endsWith('.json'))
        .map((name) => join(folder, id, name)),
    );
    // Which of several rounds are the newest is told by their content alone.
    const isPlain = rounds.length === 1 || (rounds.length === 0 && !flow.drafts?.length);
    if (!isPlain || !states.includes(state)) return null;
    keptStates.follow([state, ...rounds]);
    return contentHash;
  };

  /** Spares the next save another look at a project that was read. */
  const noteRead = (id: string, { record, stamp, text }: StoredProject): void => {
    const isOld = stamp !== fileStamp(fileOf(id));
    if (text === null || isOld || lastSaves.get(id)?.stamp === stamp) return;
    const contentHash = keptHash(id, text, record);
    if (contentHash) lastSaves.set(id, lastSaveOf(record, stamp, contentHash));
  };

  /** On a full disk the projects can still be read: the next start makes the index of them. */
  const writeIndex = (): void => {
    try {
      atomicWrite(indexFile, JSON.stringify(Object.fromEntries(index)), {
        parsedAt: indexParsedAt,
        flush: false,
      });
      indexParsedAt = fileStamp(indexFile);
    } catch (error) {
      console.error('[project-store]', 'The index was not written:', error);
    }
  };

  /** Each content is kept for good, and each set of rendered rounds apart from board edits. */
  const historyOf = (
    { id, flow: { review, drafts, cloudJobId = null } }: OutlinedProject,
    film: FilmToWrite,
    { contentHash }: Serialised,
    encode: EncodeJson,
  ): string[] => {
    const revision = join(revisions, id, `${contentHash}.json`);
    if (!review || !Array.isArray(drafts) || drafts.length === 0) return [revision];
    const rounds = hashOf(`[${JSON.stringify(cloudJobId)},`, ...encode(film.drafts), ']');
    return [revision, join(completed, id, `${rounds}.json`)];
  };

  /** For a content that another start, or another program, has written. */
  const keepHistory = (id: string, record: ProjectRecord): void =>
    withJson((encode) => {
      const serialised = serialise(record, encode);
      const copies = historyOf({ ...record, id }, record.flow, serialised, encode);
      for (const file of copies) {
        clearAbandonedWork(dirname(file));
        if (!existsSync(file)) atomicWrite(file, serialised.json);
      }
      keptStates.follow(copies);
    });

  const previousOf = (id: string): LastSave | null => {
    const stamp = fileStamp(fileOf(id));
    const last = () => (lastSaves.get(id)?.stamp === stamp ? lastSaves.get(id) : undefined);
    const known = last();
    if (known) return known;
    const stored = read(id);
    if (!stored && stamp !== null) throw new Error('Wrong project owner');
    if (!stored?.record.flow) return null;
    noteRead(id, stored);
    const noted = last();
    if (noted) return noted;
    keepHistory(id, stored.record);
    return lastSaveOf(stored.record, null, null);
  };

  const toTrash = (id: string): void => {
    const trash = join(root, 'trash');
    mkdirSync(trash, { recursive: true });
    renameSync(fileOf(id), join(trash, `${id}-${Date.now()}.json`));
  };

  const write = (project: OutlinedProject, film: FilmToWrite, onlyChanges = false): void => {
    if (!project?.flow || (project.ownerId && project.ownerId !== ownerId))
      throw new Error('Invalid project');
    const { id } = project;
    const file = fileOf(id);
    // What could not be read makes room, and is kept: its film may still be open.
    if (index.get(id)?.isDamaged && fileStamp(file) !== null) toTrash(id);
    const previous = previousOf(id);
    const payload = withKnownSongs({ ...project, ownerId }, previous);
    const { songs } = payload.flow;
    const written = songs === project.flow.songs ? film : { ...film, songs };
    const contentHash = withJson((encode) => {
      const serialised = serialise({ ...payload, flow: written }, encode);
      if (onlyChanges && serialised.contentHash === previous?.contentHash) return null;
      const copies = historyOf(payload, written, serialised, encode);
      atomicWrite(file, serialised.json, { parsedAt: previous?.stamp, copies });
      keptStates.follow(copies);
      return serialised.contentHash;
    });
    if (contentHash === null) return;
    const stamp = fileStamp(file);
    lastSaves.set(id, lastSaveOf(payload, stamp, contentHash));
    index.set(id, indexEntry(payload, stamp));
  };

  const readIndex = (): Record<string, unknown> => {
    try {
      const saved = readJson(indexFile);
      return isRecord(saved) ? saved : {};
    } catch {
      return {};
    }
  };

  /** A project that cannot be read stays where it is, and is listed as such; the others open. */
  const readEntry = (id: string, stamp: string): StampedEntry | null => {
    try {
      const record = load(id);
      return record && indexEntry(record, stamp);
    } catch (error) {
      console.error('[project-store]', `The project ${id} cannot be read:`, error);
      return damagedEntry(id, stamp);
    }
  };

  return {
    fileOf,
    load,
    finishedFilm: finishedFilms.find,

    /** Loads a project that is going to be worked on. */
    openProject: (id: string): ProjectRecord | null => {
      const stored = read(id);
      const note = (): void => {
        try {
          if (stored) noteRead(id, stored);
        } catch (error) {
          console.error('[project-store]', `The next save looks at ${id} itself:`, error);
        }
      };
      setTimeout(note, OPENED_MS).unref();
      return stored && finishedFilms.withMade(stored.record);
    },

    /** Makes the index from the files that are there; those it knows already are not read. */
    open: (): void => {
      index.clear();
      mkdirSync(projects, { recursive: true });
      clearAbandonedWork(root);
      const saved = readIndex();
      let changed = false;
      for (const name of clearAbandonedWork(projects)) {
        const id = name.slice(0, -'.json'.length);
        const isProject = name.endsWith('.json') && isValidProjectId(id);
        const stamp = isProject ? fileStamp(`${projects}/${name}`) : null;
        if (stamp === null) continue;
        const known = saved[id] as StampedEntry | undefined;
        if (known?.fileStamp === stamp && isSoundEntry(id, known)) {
          index.set(id, known);
          continue;
        }
        const entry = readEntry(id, stamp);
        if (!entry) continue;
        index.set(entry.id, entry);
        changed = true;
      }
      if (changed || Object.keys(saved).length !== index.size) writeIndex();
      setTimeout(keptStates.packOlder, STARTED_MS, PACKED_AT_START).unref();
    },

    list: (): ProjectIndexEntry[] =>
      [...index.values()]
        .map(({ fileStamp: _stamp, ...entry }) => entry)
        .sort((a, b) => (Number(b.savedAt) || 0) - (Number(a.savedAt) || 0)),

    /** What its user called it; null while it has the name that it was given by itself. */
    givenName: (id: string): string | null => {
      const { renamed, name } = index.get(id) ?? {};
      return (renamed && name) || null;
    },

    /** Newer than the stored one of its id, if there is one. */
    isNewer: ({ id, savedAt }: ProjectRecord): boolean => {
      const stored = index.get(id);
      return !stored || (Number(savedAt) || 0) > (Number(stored.savedAt) || 0);
    },

    /** Saves a project; the index on disk waits for `writeIndex`. */
    put: (project: ProjectRecord): void => write(project, project.flow),
    /** The same for a film that was only looked at, perhaps: then its project keeps its time. */
    putChanges: (project: OutlinedProject, film: FilmToWrite): void => write(project, film, true),
    writeIndex,

    delete: (id: string): void => {
      const isDamaged = index.get(id)?.isDamaged;
      const record = isDamaged ? null : load(id);
      if (record?.flow) keepHistory(id, record);
      if (record || (isDamaged && fileStamp(fileOf(id)) !== null)) toTrash(id);
      lastSaves.delete(id);
      index.delete(id);
      writeIndex();
    },

    wasDeleted: (id: string): boolean => {
      const trash = join(root, 'trash');
      return (
        existsSync(trash) &&
        readdirSync(trash).some((name) => name.replace(/-\d+\.json$/, '') === id)
      );
    },
  };
};
