import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { baseName } from '../../shared/base-name.ts';

/** What a project's row tells of its footage and its song. */
export const contentsOf = (project: LegacyProject): string => {
  if (project.type) return '0 clips';
  const { mpClips, filesCount = 0, songPath } = project;
  const song = songPath ? ` · ♪ ${baseName(songPath)}` : '';
  return `${mpClips?.length ?? filesCount} clips${song}`;
};
