import type { LegacyProject } from '../../../common/projects/records.ts';

/** The clip that stands for a project in lists. */
export const firstClipOf = ({ mpClips, flow, zaze }: LegacyProject): string | undefined => {
  const [clip] = mpClips ?? [];
  const chapterFiles = zaze?.chapters?.map((chapter) => (chapter.flow ?? chapter.intro)?.files);
  const files = [flow?.files, zaze?.files, ...(chapterFiles ?? [])];
  return clip?.path ?? files.find((list) => list?.length)?.[0]?.path;
};
