import { desktopBridge } from '../../bridge.ts';
import type { JobSettings } from '../../service/job-settings.ts';

/**
 * The rotations that the files claim, by their names in the job: their small copies have lost them.
 */
export const probeRotations = async (
  sources: { name: string; path: string }[],
): Promise<JobSettings> => {
  try {
    const probed = await desktopBridge()?.probeRotations(sources.map(({ path }) => path));
    // Only full paths: cameras repeat their file names.
    const tags = sources.flatMap(({ name, path }) => {
      const tag = probed?.rotTags[path];
      return tag ? [[name, tag] as const] : [];
    });
    return tags.length > 0 ? { rotTags: Object.fromEntries(tags) } : {};
  } catch {
    return {};
  }
};
