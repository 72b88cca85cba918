import type { ReelProject } from '../../../common/projects/reel-project.ts';
import { findFoundFiles } from '../../film/files-beside.ts';
import { foundFolders } from '../../media/found-folders.ts';
import { watchFiles } from '../../media/offline-files.ts';
import { relinked } from '../../media/relinked.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { EMPTY_REEL, filesOf } from '../model/picks.ts';
import type { LocalReels } from './local-reels.ts';

/**
 * What reels are made of is known by what it is, wherever it is found by whichever film of the wedding,
 * until the returned function is called.
 */
export const followMovedReels = (reels: LocalReels): (() => void) => {
  const reelOf = (id: string) => {
    const { projectId, snapshot } = reels.state.getState();
    const { projects } = useProjectsAndJobs.getState();
    const stored = projects.find((project) => project.id === id) as ReelProject | undefined;
    return projectId === id ? snapshot : stored?.reel;
  };
  const take = async (id: string): Promise<void> => {
    const { clips = [], songPath = null } = reelOf(id) ?? {};
    const known = filesOf({ clips }).map((file, at) => ({ duration: 0, ...file, id: at }));
    const moved = await findFoundFiles(known, async () => (songPath ? [songPath] : []));
    if (moved.size > 0) await reels.moveFiles(id, moved);
  };
  const takeSong = async (id: string, moved: ReadonlyMap<string, string>): Promise<void> => {
    const song = reelOf(id)?.songPath ?? '';
    const now = moved.get(song);
    if (now) await reels.moveFiles(id, new Map([[song, now]]));
  };
  const forAll = (follow: (id: string) => Promise<void>): void => {
    for (const { id, type } of useProjectsAndJobs.getState().projects)
      if (id && type === 'reel') void follow(id).catch(() => {});
  };
  const watch = watchFiles(
    () => filesOf(reels.state.getState().snapshot ?? EMPTY_REEL),
    reels.noteSizes,
  );
  const stops = [
    foundFolders.subscribe(() => forAll(take)),
    // Songs may lie in a folder without clips, by which nobody would find them.
    relinked.subscribe(({ moved }) => forAll((id) => takeSong(id, moved))),
    watch.stop,
    // Tovix may have been closed before it followed, or another drive is there now.
    reels.state.subscribe(({ key, projectId }, before) => {
      if (key === before.key) return;
      watch.look();
      if (projectId) void take(projectId).catch(() => {});
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
};
