import type { StoredFlow } from '../films/flow.ts';
import type { Section } from '../films/sections.ts';

interface ProjectFacts {
  id: string;
  /** Nothing else is known of it: its file cannot be read, and stays as it is. */
  isDamaged?: true;
  name?: string;
  /** The user chose the name: it no longer follows the wedding's date. */
  renamed?: boolean;
  savedAt?: number;
  createdAt?: number;
  filesCount?: number;
  /**
   * The project that its wedding began in, where that is another one: a film that another one was made
   * anew of, or that was left before it was there. What is noted about the couple lies under it.
   */
  weddingId?: string;
}

/** A highlights project in its owner's store. */
export interface ProjectRecord extends ProjectFacts {
  hasBoard?: boolean;
  flow: StoredFlow;
  /** Carried as it was stored. */
  boardLayout?: unknown;
  /** The footage pool's own section list. */
  poolSections?: Section[] | null;
  ownerId?: string;
}

/** What the list of projects tells of one. */
export interface ProjectIndexEntry extends ProjectFacts {
  hasBoard: boolean;
  cloudJobId: string | null;
  projectId: string;
  /** The path that its picture is made of. */
  firstClip: string | null;
  /** The size by which that is known. */
  firstClipBytes?: number;
  /** The film of its last round. */
  lastMovie: string | null;
}
