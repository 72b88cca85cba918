/*
 * Writes the text for a project's row: the number of its clips and, if it has a song, the file
 * name of that.
 */
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { baseName } from '../../shared/base-name.ts';
import { counted } from '../../shared/format.ts';

/** What a project's row tells of its footage and its song. */
export const contentsOf = (project: LegacyProject): string => {
  if (project.type === 'zaze') return '0 clips';
  // The project's own clips count first, even when there are none; filesCount serves those without
  // such a list.
  const { clips, songPath } =
    project.type === 'reel'
      ? { clips: project.reel?.clips.length, songPath: project.reel?.songPath }
      : { clips: project.mpClips?.length ?? project.filesCount, songPath: project.songPath };
  return `${counted(clips ?? 0, 'clip')}${songPath ? ` · ♪ ${baseName(songPath)}` : ''}`;
};
