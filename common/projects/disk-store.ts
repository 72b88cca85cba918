import type { StoredFlow } from '../films/flow.ts';
import type { FlowLike } from './flow-like.ts';
import type { ProjectIndexEntry, ProjectRecord } from './highlights-project.ts';

/** A list that changed: its new items by their places, each as its JSON, and how many it has now. */
export interface ListChange {
  length: number;
  items: Record<number, string | RecordChange>;
}

/** A record that changed, told by its changed members. */
export interface RecordChange {
  members: FilmMembers;
}

/** Members of a film by their names, each as its JSON; null for one that the film has no more. */
export interface FilmMembers {
  [name: string]: string | ListChange | RecordChange | null;
}

/**
 * What changed of a film. What has more to come counts with the last of it, and reaches the disk then.
 */
export interface FilmChange {
  members: FilmMembers;
  /** The film begins anew with these. */
  isWhole: boolean;
  hasMore?: boolean;
}

/** One entry of the pages' storage. */
export type StorageEntry = [key: string, value: string];

/** What is taken over from another film of the same footage: tags, scans, or the film as a whole. */
export type FoundFilm = Omit<FlowLike, 'made'>;

/** What pages ask of the owner's store on disk, and what each question is answered. */
export interface DiskOperations {
  /** Answers the keys that are now in the store. */
  migrate: { sent: { entries?: StorageEntry[] }; value: string[] };
  list: { sent: object; value: ProjectIndexEntry[] };
  load: { sent: { id: string }; value: ProjectRecord | null };
  /** A film that the project once had, as it was when its last round was made; null: nobody knows it. */
  'finished-film': { sent: { id: string; jobId: string }; value: ProjectRecord | null };
  save: { sent: { project: ProjectRecord }; value: true };
  /** Whatever else is saved meanwhile stays; false when there is no such project. */
  rename: { sent: { id: string; name: string }; value: boolean };
  delete: { sent: { id: string }; value: true };
  /** Null also for a record whose `savedAt` is not after the given time. */
  read: { sent: { key: string; savedAfter?: number }; value: string | null };
  write: { sent: { key: string; value: string }; value: true };
  remove: { sent: { key: string }; value: true };
  /** Changes the film under a key; false when its other members are not known: it is wanted whole. */
  'change-film': { sent: { key: string } & FilmChange; value: boolean };
  /**
   * Saves that film as a project, without some of its members; false when it is not known. A project
   * that has all of it already keeps its time.
   */
  'save-film': {
    sent: { key: string; project: Omit<ProjectRecord, 'flow'>; without: string[] };
    value: boolean;
  };
  keys: { sent: object; value: string[] };
  /**
   * The owner's films that hold one of the files. Each call looks through some of them: what it
   * answers as `next` is the following call's `after`.
   */
  'find-footage': {
    sent: { paths: string[]; exceptKey?: string; after?: string };
    value: { films: FoundFilm[]; next: string | null };
  };
  'recover-full-movie': {
    sent: { jobIds?: string[]; projectIds?: string[] };
    value: { flow: StoredFlow }[];
  };
}

export type DiskOperation = keyof DiskOperations;
export type DiskRequest<Op extends DiskOperation = DiskOperation> = {
  [O in Op]: { op: O } & DiskOperations[O]['sent'];
}[Op];
export type DiskValue<Op extends DiskOperation = DiskOperation> = DiskOperations[Op]['value'];

/**
 * A page counts what it asks for: what does not hold it up may still be on its way when a later
 * blocking call is answered.
 */
interface Counted {
  turn?: number;
}

export type ProjectDiskRequest<Op extends DiskOperation = DiskOperation> = DiskRequest<Op> & {
  /** Whom the page takes for signed in. */
  ownerId: string | null;
} & Counted;

export type ProjectDiskReply<Value = DiskValue> =
  { ok: true; value: Value } | { ok: false; error: string };

export interface ChapterWrite extends Counted {
  ownerId: string;
  key: string;
  value: string;
}
