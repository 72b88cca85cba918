import { desktopBridge } from '../../bridge.ts';
import { uploadError } from './upload-errors.ts';

/**
 * Footage is prepared for hours: meanwhile its folder may have been archived, and the next wedding's card
 * copied to its place. `size` is that of the file that the job was made for; 0 where nobody knows.
 */
export const assertOwnFile = async (path: string, size: number): Promise<void> => {
  const now = await desktopBridge()
    ?.getFileStats(path)
    .catch(() => null);
  if (size > 0 && now?.size && now.size !== size)
    throw uploadError('Another file lies in its place', 'source_unreadable');
};
