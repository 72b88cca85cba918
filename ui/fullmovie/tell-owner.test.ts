/*
 * Checks that news of an export waits while another account is signed in, and names the couple
 * once its owner is back.
 */
import { expect, test } from 'vitest';
import { useToastList } from '../kit/toasts.tsx';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import type { ProjectStorage } from '../projects/storage/project-storage.ts';
import { useSession } from '../service/session.ts';
import { tellOwnerOf } from './tell-owner.ts';

test('what became of an export is told to its own account, with the couple that the next one does not know', () => {
  useToastList.setState([], true);
  let user = 'usr_mara';
  const account = { getUserId: () => user, storage: {} as ProjectStorage };
  useProjectsAndJobs.setState({ projects: [{ id: 'movie', name: 'Maya & Tom' }] });
  // Owner and couple are read here, so this must come before the switch: the project list is empty
  // when the message is told.
  const tellOwner = tellOwnerOf({ projectId: 'movie', account });
  user = 'usr_noa';
  useProjectsAndJobs.setState({ projects: [] });
  tellOwner('Ceremony', 'was not exported: The disk is full.');
  expect(useToastList.getState()).toEqual([]);
  user = 'usr_mara';
  // Nothing can watch the plain variable `user`; this store write sets the waiting message off.
  useSession.setState({ hasExpired: false });
  expect(useToastList.getState()).toMatchObject([
    { message: 'Ceremony of “Maya & Tom” was not exported: The disk is full.', type: 'error' },
  ]);
});
