/*
 * Keeps a shot's bad and good clips as two files under one id, or deletes them when the pair is no
 * longer enabled. The id comes from the board and the key, and the folder from the request's names
 * and its visibility. Requests with the same id queue behind each other, while those of other
 * pairs may run at the same time.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  ShotFeedbackPairRequest,
  ShotFeedbackPairResult,
} from '../../common/bridge/training.ts';
import { errorMessage } from '../../common/coded-error.ts';
import { hashOf } from '../files/hash-of.ts';
import type { Folders } from '../run.ts';
import { folderName, safeTrainingName } from './folder-names.ts';
import { renderTrainingClip } from './training-clip.ts';

/** The same shot of the same board always has the same. */
export const pairIdOf = ({
  boardIdentity,
  feedbackKey,
}: Pick<ShotFeedbackPairRequest, 'boardIdentity' | 'feedbackKey'>): string => {
  // The name is for reading, and different keys can share it: "a/b" and "a:b" both give "a-b". The
  // hash is taken from the unchanged values and tells them apart.
  const name = safeTrainingName(feedbackKey, 'shot').replace(/\s/g, '_');
  const hash = hashOf(`${boardIdentity || 'local'}:${feedbackKey || 'shot'}`);
  return `${name}_${hash.slice(0, 8)}`;
};

type PairFolders = Pick<Folders, 'desktop' | 'userData'>;

/** On the desktop for whoever may see them, hidden otherwise. */
const rootOf = ({ desktop, userData }: PairFolders, pair: ShotFeedbackPairRequest): string => {
  const { boardIdentity, projectName, sectionName, sectionId } = pair;
  const isVisible = pair.keepLocalCopy === true || boardIdentity === 'local';
  return join(
    isVisible ? join(desktop, 'Tovix Training') : join(userData, 'training_feedback'),
    folderName([projectName, boardIdentity], 'Local project'),
    folderName([sectionName, sectionId], 'Unsorted'),
  );
};

const savePair = async (
  folders: PairFolders,
  pair: ShotFeedbackPairRequest,
  pairId: string,
): Promise<ShotFeedbackPairResult> => {
  const root = rootOf(folders, pair);
  const [bad, good] = ['Bad', 'Good'].map((kind) => join(root, kind, `${pairId}.mp4`)) as [
    string,
    string,
  ];
  // A file that is missing is no error, and a removal that fails does not reject, so the caller
  // still gets its answer.
  const remove = () => Promise.allSettled([rm(bad, { force: true }), rm(good, { force: true })]);
  if (!pair.enabled) {
    await remove();
    return { ok: true, removed: true, root, pairId };
  }
  if (!pair.bad?.file || !pair.good?.file)
    return { ok: false, error: 'No matching good/bad pair', pairId };
  try {
    await renderTrainingClip(pair.bad, bad);
    await renderTrainingClip(pair.good, good);
    return { ok: true, root, bad, good, pairId };
  } catch (error) {
    // Both files go, whichever render failed: a clip left from an earlier request would otherwise
    // stay without its partner.
    await remove();
    return { ok: false, error: errorMessage(error), pairId };
  }
};

/** Renders and removes pairs; what is asked of one pair happens in that order. */
export const createShotPairs = (folders: PairFolders) => {
  const shotFeedbackTasks = new Map<string, Promise<ShotFeedbackPairResult>>();
  return async (pair: ShotFeedbackPairRequest): Promise<ShotFeedbackPairResult> => {
    const pairId = pairIdOf(pair);
    const before = shotFeedbackTasks.get(pairId) ?? Promise.resolve();
    const save = () => savePair(folders, pair, pairId);
    // Given for success and failure alike, so that a request that failed does not hold up the next
    // one.
    const task = before.then(save, save);
    shotFeedbackTasks.set(pairId, task);
    try {
      return await task;
    } finally {
      // A later request may have put its own task here meanwhile. Deleting that one would let a
      // third start beside it, on the same files.
      if (shotFeedbackTasks.get(pairId) === task) shotFeedbackTasks.delete(pairId);
    }
  };
};
