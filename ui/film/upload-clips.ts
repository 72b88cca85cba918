import type { FlowState } from '../../common/films/flow.ts';
import type { FootageFile } from '../../common/films/footage.ts';
import { assignCloudNames } from '../projects/uploads/cloud-names.ts';

/** The footage as a cloud job gets it: what has a section, or all while nothing has one. */
export const uploadClips = ({
  files,
  review,
}: Pick<FlowState, 'files' | 'review'>): (FootageFile & { cloudName: string })[] => {
  const tagged = files.filter(({ tag }) => tag);
  const clips = assignCloudNames(tagged.length > 0 ? tagged : files);
  if (!review) return clips;
  // A finished board may use any clip: none of them may lose its name.
  const named = new Map(clips.map((clip) => [clip.path, clip]));
  return assignCloudNames(files.map((file) => named.get(file.path) ?? file));
};
