import type { FlowState } from '../../common/films/flow.ts';
import type { FootageFile } from '../../common/films/footage.ts';
import { assignCloudNames } from '../projects/uploads/cloud-names.ts';
import { withHeldTags } from './model/file-tags.ts';

/** The footage as a cloud job gets it: what has a section, or all while nothing has one. */
export const uploadClips = ({
  files,
  sections,
  review,
}: Pick<FlowState, 'files' | 'sections' | 'review'>): (FootageFile & { cloudName: string })[] => {
  const held = review ? files : withHeldTags(files, sections);
  const tagged = held.filter(({ tag }) => tag);
  const clips = assignCloudNames(tagged.length > 0 ? tagged : held);
  if (!review) return clips;
  // A finished board may use any clip: none of them may lose its name.
  const named = new Map(clips.map((clip) => [clip.path, clip]));
  return assignCloudNames(files.map((file) => named.get(file.path) ?? file));
};
