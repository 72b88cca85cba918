/*
 * Turns a plan of speeches into one film file that is kept. buildDocumentary checks the plan,
 * settles which shots go between and over the speeches, lays all out on whole frames, then makes
 * the picture and sound parts and joins them. The shots between must be known before the layout,
 * since they lengthen the film; the shots over the speeches are placed after it, since they need
 * its times.
 */
import { isAbsolute, join } from 'node:path';
import type {
  BuiltDocumentary,
  DocumentaryBuildRequest,
  DocumentaryPlan,
} from '../../common/films/documentary.ts';
import { documentaryWorkWeights } from '../../common/progress/documentary-work.ts';
import { createWorkProgress, type ReportWork } from '../../common/progress/work-progress.ts';
import { makeOnce, veloranTimelineHash } from '../renders/timeline-cache.ts';
import { type Broll, checkBroll, placeOverlays, resolveBroll } from './broll-selection.ts';
import { musicLength } from './documentary-join-plan.ts';
import { coverPicture, layDocumentary } from './documentary-layout.ts';
import {
  filesOf,
  joinParts,
  makeParts,
  type PartsFormat,
  picturePart,
  soundParts,
} from './documentary-parts.ts';

/** Makes the film of speeches from parts that are kept: a change costs what it changes. */

const MOST_CLIPS = 200;
export const DOCUMENTARY_FOLDER = 'documentary-build-v1';

interface Build extends PartsFormat {
  report: ReportWork;
}

/**
 * Throws on a relative path, on more than 200 clips, or on a range that is empty, reversed,
 * negative or infinite. An empty list of clips passes here and is caught later by the check for
 * speech.
 */
const assertWhole = ({ music, clips }: DocumentaryPlan): void => {
  if ((music && !isAbsolute(music)) || clips.length > MOST_CLIPS)
    throw new Error('Invalid documentary music or clips');
  for (const { path, audioPath, ranges } of clips) {
    if (!isAbsolute(path) || (audioPath && !isAbsolute(audioPath)))
      throw new Error('Invalid source');
    if (!ranges.every(({ start, end }) => start >= 0 && end > start && Number.isFinite(end)))
      throw new Error('Invalid source range');
  }
};

/**
 * A selection made by hand wins, and the candidates are then not looked at; with neither, the film
 * has speeches alone.
 */
const chooseBroll = (
  { candidates = [], selection, manualSelection }: DocumentaryBuildRequest,
  opening: { plan: DocumentaryPlan; fps: number },
): Broll | Promise<Broll> => {
  if (manualSelection) return checkBroll(manualSelection, opening);
  return candidates.length > 0
    ? resolveBroll(selection, candidates, opening)
    : { breaths: [], overlays: [] };
};

export const buildDocumentary = async (
  request: DocumentaryBuildRequest & { plan: DocumentaryPlan },
  build: Build,
): Promise<BuiltDocumentary> => {
  const { plan, edit, manualSelection, selection = {} } = request;
  const { folder, fps, report } = build;
  assertWhole(plan);
  // The length itself is not used: the call throws for a file without sound or of 0.1 seconds or
  // less, before any part is rendered.
  if (plan.music) await musicLength(plan.music);
  const weights = documentaryWorkWeights(plan, manualSelection ?? selection, fps);
  const update = createWorkProgress(weights, report);
  update('speech', 0, { stage: 'Rendering sound clips' });
  const broll = await chooseBroll(request, { plan, fps });
  const layout = layDocumentary(plan.clips, broll.breaths, fps);
  if (layout.speech.length === 0) throw new Error('No selected speech');
  const overlays = placeOverlays(broll.overlays, layout, fps);

  const shown = coverPicture(layout, overlays, fps);
  const pictures = await Promise.all(shown.map((piece) => picturePart(piece, build)));
  const sounds = await soundParts(layout, build);
  await makeParts([...pictures, ...sounds], update);
  // The name hashes the part files in their order, and their names follow from their own content,
  // so a changed cut gets a new film while untouched parts keep their files.
  const path = join(folder, `${veloranTimelineHash(filesOf([...pictures, ...sounds]))}.mov`);
  await makeOnce(path, (target) => joinParts(pictures, sounds, target));
  update('speechJoin', 1, { stage: 'Building sound clips' });
  const { breaths } = broll;
  return { duration: layout.total, path, plan, overlays, breaths, ...(edit && { edit }) };
};
