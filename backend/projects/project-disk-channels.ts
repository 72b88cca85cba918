/*
 * Passes the pages' requests to the project disk and turns failures into replies. The three
 * channels meet in `answer`, which checks the caller and the signed-in owner before `askDisk` is
 * reached. `project-disk-store` differs from `project-disk-request` only in `isBlocking`, and a
 * chapter write becomes an ordinary `write` request.
 */
import type { ProjectDiskReply, ProjectDiskRequest } from '../../common/projects/disk-store.ts';
import { CHAPTER_FLOW_PREFIX } from '../../common/projects/storage-keys.ts';
import type { Caller } from '../../shell/types.ts';
import { knownJson } from '../../shell/wire.ts';
import type { Feature } from '../channels.ts';
import { FAILED } from './project-disk.ts';
import { openProjectDisk } from './project-disk-thread.ts';

export const projectDiskChannels: Feature = ({ folders, credentials, assertMainRenderer }) => {
  const askDisk = openProjectDisk(folders.userData);

  /** Never throws: the page hears one sentence, the log hears why. */
  const answer = async (
    caller: Caller,
    request: ProjectDiskRequest,
    isBlocking = false,
  ): Promise<ProjectDiskReply> => {
    try {
      assertMainRenderer(caller);
      const ownerId = credentials.currentLocalProjectOwnerId();
      // A request names the owner it was made for: one still on its way when the account changes
      // must not end up with the next owner.
      if (!ownerId || request.ownerId !== ownerId) throw new Error('Please sign in again.');
      const reply = await askDisk({ ownerId, request, page: caller.page.id, isBlocking });
      // A film of megabytes is not made anew only to be sent.
      return knownJson<ProjectDiskReply>(reply);
    } catch (error) {
      console.error('[project-store]', error);
      return { ok: false, error: FAILED };
    }
  };

  return {
    'project-disk-store': (caller, request) => answer(caller, request, true),
    'project-disk-request': (caller, request) => answer(caller, request),
    'project-disk-chapter-write': (caller, entry) => {
      // A missing `entry` leaves `key` undefined, which the check below refuses.
      const { ownerId, key, value, turn } = entry ?? {};
      if (typeof key !== 'string' || !key.startsWith(CHAPTER_FLOW_PREFIX))
        return { ok: false, error: 'Invalid chapter storage key.' };
      return answer(caller, { op: 'write', ownerId, key, value, turn });
    },
  };
};
