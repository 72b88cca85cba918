import { join } from 'node:path';
import type { ProjectDiskReply, ProjectDiskRequest } from '../../common/projects/disk-store.ts';
import { createProjectDiskStore, type ProjectDiskStore } from './project-disk-store.ts';
import { recoverySnapshots } from './recovery-snapshots.ts';

export interface DiskQuestion {
  ownerId: string;
  request: ProjectDiskRequest;
  /** The page that asks. */
  page: number;
  /** The page waits for the answer. */
  isBlocking: boolean;
}

export const FAILED =
  'Could not save or open the project. Check the available disk space and try again.';

/** What a request changes; null when it only reads. */
const changedPlace = (request: ProjectDiskRequest): string | null => {
  switch (request.op) {
    case 'write':
    case 'remove':
    case 'change-film':
      return request.key;
    case 'save':
    case 'save-film':
      return `project ${request.project?.id}`;
    case 'delete':
      return `project ${request.id}`;
    default:
      return null;
  }
};

/** The owners' stores: performs one request after the other, each to its end. */
export const createProjectDisk = (userData: string) => {
  const stores = new Map<string, ProjectDiskStore>();
  /** When each page last changed an entry or a project by a blocking call, by its own count. */
  const lastChanges = new Map<string, number>();

  const storeOf = (ownerId: string): ProjectDiskStore => {
    let store = stores.get(ownerId);
    if (!store) {
      store = createProjectDiskStore(
        join(userData, 'project-store'),
        ownerId,
        join(userData, 'veloran_projects'),
      );
      stores.set(ownerId, store);
    }
    return store;
  };

  /** Never throws: the page hears one sentence, the log hears why. */
  const perform = ({ ownerId, request }: DiskQuestion): ProjectDiskReply => {
    try {
      const value =
        request.op === 'recover-full-movie'
          ? recoverySnapshots(userData, ownerId, request)
          : storeOf(ownerId).run(request);
      return { ok: true, value };
    } catch (error) {
      console.error('[project-store]', error);
      return { ok: false, error: FAILED };
    }
  };

  return (question: DiskQuestion): ProjectDiskReply => {
    const { page, request, isBlocking } = question;
    const changed = changedPlace(request);
    const place = changed && `${page} ${changed}`;
    const { turn = Infinity } = request;
    // A change that something newer has overtaken is done.
    if (!isBlocking && place && turn < (lastChanges.get(place) ?? 0))
      return { ok: true, value: true };
    const reply = perform(question);
    if (isBlocking && place && request.turn && reply.ok) lastChanges.set(place, request.turn);
    return reply;
  };
};
