import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type {
  DiskOperation,
  DiskRequest,
  DiskValue,
  FoundFilm,
  ProjectDiskReply,
  ProjectDiskRequest,
  StorageEntry,
} from '../../../common/projects/disk-store.ts';
import type {
  ProjectIndexEntry,
  ProjectRecord,
} from '../../../common/projects/highlights-project.ts';
import {
  isDiskKey,
  isForeignKey,
  isProjectsListKey,
} from '../../../common/projects/storage-keys.ts';
import { pause } from '../../shared/pause.ts';

/** What reads a page's storage, or the facade below, which looks the same. */
export interface ReadableStorage {
  readonly length: number;
  key(index: number): string | null;
  getItem(key: string): string | null;
  keys?(): string[];
}

export interface BrowserStorage extends ReadableStorage {
  setItem(key: string, value: string): void;
  removeItem(key: string): void;
}

/** What changes a store. */
export type StorageWrites = Pick<
  ProjectStorage,
  | 'setItem'
  | 'writeItem'
  | 'writeItemSoon'
  | 'removeItem'
  | 'setChapterFlow'
  | 'saveProjects'
  | 'deleteProject'
  | 'request'
>;

export interface ProjectStorage extends BrowserStorage {
  /** There is a back-end and somebody is signed in; else the page's own storage serves. */
  readonly available: boolean;
  keys(): string[];
  /** Writes a chapter's flow without blocking the page. */
  setChapterFlow(key: string, value: string): Promise<void>;
  /** Writes at once what is still on its way. */
  finishWrites(): void;
  /** Asks the owner's store without holding up the page, which waits for all calls below. */
  request<Op extends DiskOperation>(request: DiskRequest<Op>): Promise<DiskValue<Op>>;
  /** As `getItem`, without holding up the page. */
  readItem(key: string): Promise<string | null>;
  /** Reads what `getItem` is asked for next: nobody waits for it then, however late that is. */
  readAhead(keys: string[]): Promise<void>;
  /** As `setItem`, without holding up the page. */
  writeItem(key: string, value: string): Promise<void>;
  /** As `writeItem`, after a moment: what the page reads meanwhile need not wait for a large value. */
  writeItemSoon(key: string, value: string): Promise<void>;
  listProjects(): ProjectIndexEntry[];
  loadProject(id: string): ProjectRecord | null;
  saveProjects(projects: (ProjectRecord | null)[]): void;
  deleteProject(id: string): void;
  /** The owner's films that hold one of the files, except the one under a key. */
  findFootage(paths: string[], exceptKey?: string): Promise<FoundFilm[]>;
  /** The flow that is stored stays, but this session begins without it. */
  startFreshSession(): void;
  /**
   * For what outlives a sign-out, such as a film's last save: nothing happens unless the owner is
   * still signed in. What is written while nobody is goes to whoever signs in next.
   */
  writesOf(owner: string | null): StorageWrites;
}

export interface ProjectStorageParts {
  browserStorage: BrowserStorage;
  bridge: () => DesktopBridge['projectDiskStore'] | undefined;
  /** Without it the blocking call serves. */
  patientBridge?: () => DesktopBridge['projectDiskRequest'] | undefined;
  owner: () => string | null;
  chapterWriter: () => DesktopBridge['writeChapterFlow'] | undefined;
  onError?: (error: unknown) => void;
}

/** What the highlights flow works on at the moment, as a whole. */
const WORKING_KEY = /^tovix\.veloran\.(?:flow\.v2|board\.v1|poolSections\.v1)(?:\.usr_[^.]+)?$/;

/** A value that is not written yet. */
interface OnTheWay {
  value: string;
  isWaiting?: boolean;
  /** What lies under the key is told anew, in parts: until all have come it is this. */
  isChanging?: boolean;
}

/** Its first change has come by then, which brings all of it. */
const AFTER_CHANGES_MS = 3000;

export const storageKeys = (storage: ReadableStorage): string[] =>
  typeof storage.keys === 'function'
    ? storage.keys()
    : Array.from({ length: storage.length }, (_none, index) => storage.key(index)).filter(
        (key) => key !== null,
      );

/** The pages' storage: what belongs to projects lives in the signed-in owner's store on disk. */
export const createProjectStorage = ({
  browserStorage,
  bridge,
  patientBridge = () => undefined,
  owner,
  chapterWriter,
  onError = () => {},
}: ProjectStorageParts): ProjectStorage => {
  let migratedOwner: string | null = null;
  let storedKeys: string[] | null = null;
  let turn = 0;
  const freshOwners = new Set<string | null>();
  const written = new Set<string>();
  const onTheWay = new Map<string, OnTheWay>();
  /** What was read ahead last, until it is written anew. Without a text it is still being read. */
  const readBefore = new Map<string, { text?: string | null }>();

  const isAvailable = (): boolean => Boolean(bridge() && owner());
  const isOnDisk = (key: string): boolean => isDiskKey(key) && isAvailable();
  const ofOwner = (key: string): string => `${owner()}\n${key}`;
  const isHidden = (key: string): boolean =>
    WORKING_KEY.test(key) && freshOwners.has(owner()) && !written.has(ofOwner(key));

  const accepted = <Value>(reply: ProjectDiskReply<Value> | undefined, failure: string): Value => {
    if (reply?.ok) return reply.value;
    throw new Error(reply?.error || failure);
  };

  const signed = (request: DiskRequest): ProjectDiskRequest => {
    if ('key' in request && request.op !== 'read') readBefore.delete(ofOwner(request.key));
    return { ...request, ownerId: owner(), turn: ++turn };
  };

  const failed = (error: unknown): never => {
    onError(error);
    throw error;
  };

  const ask = <Op extends DiskOperation>(request: DiskRequest<Op>): DiskValue<Op> => {
    try {
      const reply = bridge()?.(signed(request as DiskRequest));
      return accepted(reply, 'Could not save the project.') as DiskValue<Op>;
    } catch (error) {
      return failed(error);
    }
  };

  /** What the page stored itself, perhaps while nobody was signed in, moves to the owner's store. */
  const migrate = (): void => {
    const ownerId = owner();
    if (!ownerId || ownerId === migratedOwner) return;
    const entries = storageKeys(browserStorage)
      .filter((key) => isDiskKey(key) && !isForeignKey(key, ownerId))
      .map((key): StorageEntry => [key, browserStorage.getItem(key) ?? '']);
    // At nearly every start there is nothing to move, and the page would wait for that answer.
    const moved = entries.length > 0 ? ask({ op: 'migrate', entries }) : [];
    for (const key of moved) browserStorage.removeItem(key);
    migratedOwner = ownerId;
    storedKeys = null;
  };

  const run = <Op extends DiskOperation>(request: DiskRequest<Op>): DiskValue<Op> => {
    migrate();
    return ask(request);
  };

  const request = async <Op extends DiskOperation>(
    asked: DiskRequest<Op>,
  ): Promise<DiskValue<Op>> => {
    migrate();
    const send = patientBridge() ?? bridge();
    const sent = signed(asked as DiskRequest);
    if (sent.op === 'change-film') {
      const place = ofOwner(sent.key);
      written.add(place);
      const before = onTheWay.get(place);
      // The film that waits to be written would undo the change.
      if (before?.isWaiting || before?.isChanging) {
        if (sent.hasMore) onTheWay.set(place, { value: before.value, isChanging: true });
        else onTheWay.delete(place);
      }
    }
    try {
      const reply = await send?.(sent);
      return accepted(reply, 'Could not save the project.') as DiskValue<Op>;
    } catch (error) {
      return failed(error);
    }
  };

  const listProjects = () => run({ op: 'list' });
  const loadProject = (id: string) => run({ op: 'load', id });
  const saveProjects = (projects: (ProjectRecord | null)[]): void => {
    for (const project of projects) if (project?.flow) run({ op: 'save', project });
  };

  const changed = (key: string): void => {
    onTheWay.delete(ofOwner(key));
    storedKeys = null;
  };

  const setItem = (key: string, value: string): void => {
    if (!isOnDisk(key)) browserStorage.setItem(key, value);
    else if (isProjectsListKey(key)) saveProjects(JSON.parse(value));
    else {
      run({ op: 'write', key, value: String(value) });
      changed(key);
    }
    written.add(ofOwner(key));
  };

  /** Until it is written, whoever reads the key gets the value from here. */
  const whileOnTheWay = async (
    key: string,
    value: string,
    write: () => Promise<unknown>,
  ): Promise<void> => {
    const place = ofOwner(key);
    const pending = { value };
    onTheWay.set(place, pending);
    readBefore.delete(place);
    written.add(place);
    storedKeys = null;
    try {
      await write();
    } finally {
      if (onTheWay.get(place) === pending) onTheWay.delete(place);
      storedKeys = null;
    }
  };

  const keys = (): string[] => {
    const local = storageKeys(browserStorage);
    if (!isAvailable()) return local;
    migrate();
    storedKeys ??= ask({ op: 'keys' });
    return [...new Set([...local.filter((key) => !isDiskKey(key)), ...storedKeys])];
  };

  const storage: ProjectStorage = {
    get available() {
      return isAvailable();
    },
    get length() {
      return keys().length;
    },
    key: (index) => keys()[index] ?? null,
    keys,

    readItem: async (key) => {
      const isPlain = isOnDisk(key) && !isProjectsListKey(key) && !onTheWay.has(ofOwner(key));
      return isPlain && !isHidden(key) ? request({ op: 'read', key }) : storage.getItem(key);
    },

    getItem: (key) => {
      if (isHidden(key)) return null;
      if (!isOnDisk(key)) return browserStorage.getItem(key);
      if (isProjectsListKey(key)) {
        const readable = listProjects().filter(({ isDamaged }) => !isDamaged);
        return JSON.stringify(readable.map(({ id }) => loadProject(id)));
      }
      const place = ofOwner(key);
      const known = onTheWay.get(place)?.value ?? readBefore.get(place)?.text;
      return known === undefined ? run({ op: 'read', key }) : known;
    },

    readAhead: async (keys) => {
      const read = async (key: string): Promise<void> => {
        const place = ofOwner(key);
        const value: { text?: string | null } = {};
        readBefore.set(place, value);
        value.text = await storage.readItem(key).catch(() => undefined);
      };
      readBefore.clear();
      await Promise.all(keys.map(read));
    },

    setItem,

    writeItem: async (key, value) => {
      if (!isOnDisk(key) || isProjectsListKey(key)) return setItem(key, value);
      await whileOnTheWay(key, value, () => request({ op: 'write', key, value }));
    },

    removeItem: (key) => {
      if (isHidden(key)) return;
      if (!isOnDisk(key)) return browserStorage.removeItem(key);
      run({ op: 'remove', key });
      changed(key);
    },

    writeItemSoon: async (key, value) => {
      if (!isOnDisk(key) || isProjectsListKey(key)) return setItem(key, value);
      const place = ofOwner(key);
      const waiting = { value, isWaiting: true };
      onTheWay.set(place, waiting);
      written.add(place);
      storedKeys = null;
      await pause(AFTER_CHANGES_MS);
      const isLast = onTheWay.get(place) === waiting;
      if (isLast && place === ofOwner(key)) await storage.writeItem(key, value);
    },

    setChapterFlow: async (key, value) => {
      const write = chapterWriter();
      const ownerId = owner();
      if (!write || !ownerId || !isAvailable()) return setItem(key, value);
      migrate();
      const sent = { ownerId, key, value, turn: ++turn };
      try {
        await whileOnTheWay(key, value, async () =>
          accepted(await write(sent), 'Could not save the chapter.'),
        );
      } catch (error) {
        onError(error);
      }
    },

    finishWrites: () => {
      for (const [place, { value }] of [...onTheWay]) {
        const [writer, key = ''] = place.split('\n');
        if (writer !== owner()) continue;
        try {
          setItem(key, value);
        } catch {
          // The failure was reported; the other chapters are still to be written.
        }
      }
    },

    request,
    listProjects,
    loadProject,
    saveProjects,
    deleteProject: (id) => {
      run({ op: 'delete', id });
    },

    findFootage: async (paths, exceptKey) => {
      const asker = owner();
      const found: FoundFilm[] = [];
      let after: string | null = '';
      while (after !== null) {
        const { films, next }: DiskValue<'find-footage'> = await request({
          op: 'find-footage',
          paths,
          exceptKey,
          after,
        });
        found.push(...films);
        after = next;
        if (owner() !== asker) return [];
      }
      return found;
    },

    startFreshSession: () => {
      freshOwners.add(owner());
    },

    writesOf: (writer) => {
      const ifSignedIn =
        <Sent extends unknown[]>(write: (...sent: Sent) => unknown) =>
        (...sent: Sent) => {
          if (writer !== null && writer === owner()) return write(...sent);
        };
      const writeItem = ifSignedIn(storage.writeItem);
      const writeItemSoon = ifSignedIn(storage.writeItemSoon);
      const setChapterFlow = ifSignedIn(storage.setChapterFlow);
      return {
        setItem: ifSignedIn(storage.setItem),
        writeItem: async (key, value) => void (await writeItem(key, value)),
        writeItemSoon: async (key, value) => void (await writeItemSoon(key, value)),
        removeItem: ifSignedIn(storage.removeItem),
        setChapterFlow: async (key, value) => void (await setChapterFlow(key, value)),
        saveProjects: ifSignedIn(storage.saveProjects),
        deleteProject: ifSignedIn(storage.deleteProject),
        request: async (request) => {
          if (writer === null || writer !== owner()) throw new Error('Please sign in again.');
          return storage.request(request);
        },
      };
    },
  };
  return storage;
};
