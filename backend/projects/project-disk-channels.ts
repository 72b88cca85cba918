import { join } from 'node:path';
import type { ProjectDiskReply, ProjectDiskRequest } from '../../common/projects/disk-store.ts';
import { FLOW_KEY } from '../../common/projects/storage-keys.ts';
import type { Caller, Page } from '../../shell/types.ts';
import type { Feature } from '../channels.ts';
import { createProjectDiskStore, type ProjectDiskStore } from './project-disk-store.ts';
import { recoverySnapshots } from './recovery-snapshots.ts';

const FAILED = 'Could not save or open the project. Check the available disk space and try again.';

export const projectDiskChannels: Feature = ({ folders, credentials, assertMainRenderer }) => {
  const { userData } = folders;
  const stores = new Map<string, ProjectDiskStore>();
  /** When each page last changed an entry by a blocking call, by its own count. */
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

  const noteChange = ({ page }: Caller, key: string, turn: number): void => {
    const changes = lastChanges.get(page) ?? new Map<string, number>();
    lastChanges.set(page, changes.set(key, turn));
  };

  return {
    'project-disk-store': (caller, request) => {
      const reply = runProjectDiskRequest(caller, request);
      if (reply.ok && request.turn && (request.op === 'write' || request.op === 'remove'))
        noteChange(caller, request.key, request.turn);
      return reply;
    },
    'project-disk-chapter-write': (caller, entry) => {
      const { ownerId, key, value, turn = Infinity } = entry ?? {};
      if (typeof key !== 'string' || !key.startsWith(FLOW_KEY))
        return { ok: false, error: 'Invalid chapter storage key.' };
      const isOvertaken = turn < (lastChanges.get(caller.page)?.get(key) ?? 0);
      if (isOvertaken) return { ok: true, value: true };
      return runProjectDiskRequest(caller, { op: 'write', ownerId, key, value });
    },
  };
};
