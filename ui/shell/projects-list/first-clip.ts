import { fullMovieOf, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { ReelSnapshot } from '../../../common/projects/reel-project.ts';
import { resolvePicks } from '../../reels/model/picks.ts';

const firstShotOf = (reel: ReelSnapshot): string | undefined =>
  (resolvePicks(reel)[0] ?? reel.clips[0])?.path;

/** The clip that stands for a project in lists. */
export const firstClipOf = (project: LegacyProject): string | undefined => {
  if (project.type === 'reel') return project.reel && firstShotOf(project.reel);
  const [clip] = (project.type === undefined && project.mpClips) || [];
  const zaze = fullMovieOf(project);
  const chapterFiles = zaze?.chapters?.map((chapter) => (chapter.flow ?? chapter.intro)?.files);
  const files = [project.flow?.files, zaze?.files, ...(chapterFiles ?? [])];
  return clip?.path ?? files.find((list) => list?.length)?.[0]?.path;
};
