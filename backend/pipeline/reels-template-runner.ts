import { realpath, stat } from 'node:fs/promises';
import { isAbsolute, relative, resolve, sep } from 'node:path';
import type { ReelBoard, ReelCandidate } from '../../common/bridge/pipeline.ts';
import { isRecord, type JsonRecord } from '../../common/record.ts';
import { isReelVideo } from './reel-footage.ts';

/** What a template run may read, and what of its answer the page may use. */

/** Both must be real paths: a link could lead anywhere. */
const isInside = (folder: string, path: string): boolean => {
  const way = relative(folder, path);
  return way !== '' && way.split(sep)[0] !== '..' && !isAbsolute(way);
};

/** The child's real path; rejects unless it lies inside the folder. */
export const approvedRoot = async (folder: string, child: string): Promise<string> => {
  const [root, path] = await Promise.all([realpath(folder), realpath(child)]);
  if (!isInside(root, path)) throw new Error('Reels path is outside its approved folder');
  return path;
};

interface ReelGeneration {
  script: string;
  templateRoot: string;
  footageDir: string;
  outputDir: string;
}

export const buildReelGenerateArgs = (reel: ReelGeneration): string[] => [
  ...[reel.script, 'generate', '--template', reel.templateRoot],
  ...['--footage-dir', reel.footageDir, '--output-dir', reel.outputDir, '--render'],
];

const MOST_RESERVES = 10;

const locate = async (footage: string, candidate: unknown): Promise<ReelCandidate> => {
  const known = isRecord(candidate) ? candidate : {};
  const source_path = await realpath(resolve(footage, String(known.file ?? '')));
  if (!isInside(footage, source_path))
    throw new Error('Reels candidate path leaves the selected footage folder');
  if (!isReelVideo(source_path) || !(await stat(source_path)).isFile())
    throw new Error('Reels candidate is not a supported video file');
  return { ...known, source_path };
};

/** The run's choices with the real paths of their clips, all from the footage that was chosen. */
export const reelBoardPayload = async ({
  manifest,
  footageDir,
}: {
  manifest: unknown;
  footageDir: string;
}): Promise<ReelBoard> => {
  const footage = await realpath(footageDir);
  const choices = isRecord(manifest) ? manifest : {};
  const locateSlot = async (slot: JsonRecord) => {
    const reserves = Array.isArray(slot.reserves) ? slot.reserves.slice(0, MOST_RESERVES) : [];
    return {
      ...slot,
      primary: await locate(footage, slot.primary),
      reserves: await Promise.all(reserves.map((reserve) => locate(footage, reserve))),
    };
  };
  const slots = Array.isArray(choices.slots) ? choices.slots.filter(isRecord) : [];
  return { ...choices, slots: await Promise.all(slots.map(locateSlot)) };
};
