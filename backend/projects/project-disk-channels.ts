import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { ProjectDiskReply, ProjectDiskRequest } from '../../common/projects/disk-store.ts';
import { CHAPTER_FLOW_PREFIX } from '../../common/projects/storage-keys.ts';
import type { Caller, Page } from '../../shell/types.ts';
import type { Feature } from '../channels.ts';
import { createProjectDiskStore, type ProjectDiskStore } from './project-disk-store.ts';
import { recoverySnapshots } from './recovery-snapshots.ts';

const FAILED = 'Could not save or open the project. Check the available disk space and try again.';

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

/** A film of megabytes is read in one turn and sent in another, and others are heard in between. */
const sendApart = async (reply: ProjectDiskReply): Promise<ProjectDiskReply> => {
  // The first ends the turn of the reading: only then is heard what came meanwhile.
  await nextTurn();
  return nextTurn(reply);
};

export const projectDiskChannels: Feature = ({ folders, credentials, assertMainRenderer }) => {
  const { userData } = folders;
  const stores = new Map<string, ProjectDiskStore>();
  /** When each page last changed an entry or a project by a blocking call, by its own count. */
  const lastChanges = new WeakMap<Page, Map<string, number>>();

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
  const runProjectDiskRequest = (caller: Caller, request: ProjectDiskRequest): ProjectDiskReply => {
    try {
      assertMainRenderer(caller);
      const ownerId = credentials.currentLocalProjectOwnerId();
      if (!ownerId || request.ownerId !== ownerId) throw new Error('Please sign in again.');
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

  const isOvertaken = ({ page }: Caller, request: ProjectDiskRequest): boolean => {
    const place = changedPlace(request);
    const { turn = Infinity } = request;
    return place !== null && turn < (lastChanges.get(page)?.get(place) ?? 0);
  };

  const noteChange = ({ page }: Caller, request: ProjectDiskRequest): void => {
    const place = changedPlace(request);
    if (place === null || !request.turn) return;
    const changes = lastChanges.get(page) ?? new Map<string, number>();
    lastChanges.set(page, changes.set(place, request.turn));
  };

  /** A change that something newer has overtaken is done. */
  const runInTurn = (caller: Caller, request: ProjectDiskRequest): ProjectDiskReply =>
    isOvertaken(caller, request)
      ? { ok: true, value: true }
      : runProjectDiskRequest(caller, request);

  return {
    'project-disk-store': (caller, request) => {
      const reply = runProjectDiskRequest(caller, request);
      if (reply.ok) noteChange(caller, request);
      return request.op === 'load' ? sendApart(reply) : reply;
    },
    'project-disk-request': (caller, request) => {
      const reply = runInTurn(caller, request);
      return request.op === 'load' ? sendApart(reply) : reply;
    },
    'project-disk-chapter-write': (caller, entry) => {
      const { ownerId, key, value, turn } = entry ?? {};
      if (typeof key !== 'string' || !key.startsWith(CHAPTER_FLOW_PREFIX))
        return { ok: false, error: 'Invalid chapter storage key.' };
      return runInTurn(caller, { op: 'write', ownerId, key, value, turn });
    },
  };
};
