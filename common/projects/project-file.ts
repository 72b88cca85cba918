import type { StoredFlow } from '../films/flow.ts';

/**
 * What every project with a file of its own tells. Members of older and newer versions are carried
 * along: whoever changes a record spreads the one it got.
 */
export interface ProjectFile {
  /** Nothing else is known of it: its file cannot be read, and stays as it is. */
  isDamaged?: true;
  id?: string;
  ownerId?: string;
  name?: string;
  status?: string;
  createdAt?: number | string;
  savedAt?: number | string;
  /** The last rendered film. */
  outputPath?: string | null;
  xmlPath?: string | null;
  cloudJobId?: string | null;
  weddingDate?: string | null;
  /** Of a highlights film: older versions kept one here, and lists show one so. */
  flow?: StoredFlow;
}
