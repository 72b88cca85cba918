import { fullMovieOf, type LegacyProject } from '../../../common/projects/legacy-project.ts';

/** The clip that stands for a project in lists. */
export const firstClipOf = (project: LegacyProject): string | undefined => {
  const [clip] = (project.type === undefined && project.mpClips) || [];
  const zaze = fullMovieOf(project);
  const chapterFiles = zaze?.chapters?.map((chapter) => (chapter.flow ?? chapter.intro)?.files);
  const files = [project.flow?.files, zaze?.files, ...(chapterFiles ?? [])];
  return clip?.path ?? files.find((list) => list?.length)?.[0]?.path;
};
