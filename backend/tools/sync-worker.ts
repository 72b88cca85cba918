import { parentPort } from 'node:worker_threads';
import { alignRecorders } from '../../common/sound/align-recorders.ts';
import { chooseMatches } from '../../common/sound/recorder-matches.ts';
import { robustSyncProfile } from '../../common/sound/sync-profile.ts';
import { createReference, type SyncReference } from '../../common/sound/sync-reference.ts';

/** The engine's side of `withSyncThread`: answers one question after the other. */

const references: SyncReference[] = [];

const engine = {
  /** From now on others are placed against this recording; answers its number. */
  addReference: (envelope: Float64Array): number => references.push(createReference(envelope)) - 1,
  /** Places a recording against one of them. */
  profile: (envelope: Float64Array, index: number) =>
    robustSyncProfile(envelope, references[index] as SyncReference),
  /** Finds those that ran while a clip was filmed. */
  align: (envelope: Float64Array) => alignRecorders(envelope, references),
  chooseMatches: (envelope: Float64Array) => chooseMatches(envelope, references),
};

export type SyncEngine = typeof engine;

export interface SyncQuestion {
  name: keyof SyncEngine;
  args: unknown[];
}

export type SyncAnswer = { result: unknown } | { error: string };

const answer = ({ name, args }: SyncQuestion): SyncAnswer => {
  try {
    return { result: (engine[name] as (...args: unknown[]) => unknown)(...args) };
  } catch (error) {
    return { error: (error as Error).message };
  }
};

parentPort?.on('message', (question: SyncQuestion) => parentPort?.postMessage(answer(question)));
