import type { ClassicFilm } from '../../../common/projects/records.ts';
import { assignCloudNames } from '../../projects/uploads/cloud-names.ts';

/** The clips' paths by the names under which they go up: cards repeat their file names. */
export const clipMapOf = (clips: ClassicFilm['mpClips']): Record<string, string> =>
  Object.fromEntries(assignCloudNames(clips).map(({ cloudName, path }) => [cloudName, path]));
