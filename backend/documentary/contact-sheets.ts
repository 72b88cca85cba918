/*
 * Checks the candidate shots, takes three stills of each and tiles them into sheets, answered as
 * base64 pictures beside a summary of the speeches. prepareBroll runs the stills as jobs in a
 * limited number of slots, then makes the sheets one after another from the stills in candidate
 * order. Stills and sheets stay in the folder under names hashed from what goes into them, so the
 * same shots find them again. One count of finished pieces drives the progress reports.
 */
import { mkdir, readFile } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import type { BrollRequest } from '../../common/bridge/documentary.ts';
import type { BrollCandidate, BrollPreparation } from '../../common/films/documentary.ts';
import type { ReportWork } from '../../common/progress/work-progress.ts';
import { publishFile } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { grabFrame } from '../media/grab-frame.ts';
import { scaleForScreen } from '../media/picture-jobs.ts';
import { SHOTS_AT_ONCE } from '../renders/render-shot.ts';
import { readSource } from '../renders/sources.ts';
import { veloranTimelineHash } from '../renders/timeline-cache.ts';
import { enterClip } from '../tools/clip-entry.ts';
import { explicitRotationFilter } from '../tools/filters.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { layDocumentary } from './documentary-layout.ts';

/** What the service chooses the shots between and over the speeches from: three stills of each. */

const MOST_CANDIDATES = 1000;
const ROWS = 10;
/** Where in a shot its stills are taken. */
const MOMENTS = [0.12, 0.5, 0.88];
/**
 * Shrinks a picture into 320x180 and keeps its shape; IN_CELL fills the rest, so 1440x1080 becomes
 * 240x180 with 40 pixels on either side. Tiling needs cells of one size.
 */
const FIT = 'scale=320:180:force_original_aspect_ratio=decrease';
const IN_CELL = 'pad=320:180:(ow-iw)/2:(oh-ih)/2,setsar=1';
/** Grows whenever the same still would come out differently. */
const STILL_VERSION = 2;

const makeStill = async (
  { file, start, dur, speed, rotation }: BrollCandidate,
  moment: number,
  folder: string,
): Promise<string> => {
  const { path, size, mtimeMs } = await readSource(file);
  // Seconds in the source, so the film seconds of dur are multiplied by speed: start 10, dur 4 and
  // speed 0.5 put the middle still at 11. The shot's own start is tried when that moment yields no
  // frame.
  const times = [start + moment * dur * speed, start];
  // Size and change time are in the key, so a source replaced under the same path gets new stills.
  const key = veloranTimelineHash([STILL_VERSION, path, size, mtimeMs, times, rotation]);
  const still = join(folder, `${key}.jpg`);
  if (await sizeOf(still)) return still;
  // A rotation of 0 counts as given too, so FFmpeg's own turning is switched off for it as well.
  const isTurned = (rotation ?? null) !== null;
  const turn = explicitRotationFilter(rotation);
  const picture = ['-vf', `${turn}${await scaleForScreen(path, FIT)},${IN_CELL}`];
  // A shot may hold its last frame beyond the end of its clip.
  for (const time of times) {
    const { options, lead } = enterClip(path, time);
    const entry = [...(isTurned ? ['-noautorotate'] : []), ...options];
    const output = ['-ss', String(lead), '-frames:v', '1', ...picture];
    if (await grabFrame({ film: path, entry, output }, still)) return still;
  }
  throw new Error('Source media is unavailable. Reconnect the original drive.');
};

/** A row for each shot. */
const makeSheet = async (stills: string[], folder: string): Promise<string> => {
  const sheet = join(folder, `${veloranTimelineHash(stills)}-sheet.jpg`);
  if (!(await sizeOf(sheet))) {
    // Each slice holds whole rows of three, so the division is exact: 15 stills give tile=3x5.
    const graph = `concat=n=${stills.length},tile=${MOMENTS.length}x${stills.length / MOMENTS.length}`;
    const inputs = stills.map((file) => ({ file }));
    await publishFile(sheet, (work) =>
      runFFmpeg({ inputs, output: ['-filter_complex', graph, '-frames:v', '1', work] }),
    );
  }
  return readFile(sheet, 'base64');
};

/**
 * One pool for the module: calls that overlap share its slots.
 */
const inSlot = createSlots(SHOTS_AT_ONCE);

export const prepareBroll = async (
  { plan, candidates }: BrollRequest,
  { fps, folder, report }: { fps: number; folder: string; report: ReportWork },
): Promise<BrollPreparation> => {
  if (candidates.length > MOST_CANDIDATES || plan.clips.length === 0)
    throw new Error('Invalid documentary');
  const isWhole = ({ file, start, dur, speed }: BrollCandidate) =>
    isAbsolute(file) && start >= 0 && dur > 0 && speed > 0 && Number.isFinite(start + dur * speed);
  if (!candidates.every(isWhole)) throw new Error('Invalid candidate');

  await mkdir(folder, { recursive: true });
  // 25 candidates make 75 stills and 3 sheets, 78 steps in all.
  const work = candidates.length * MOMENTS.length + Math.ceil(candidates.length / ROWS);
  let done = 0;
  const tell = () => report({ fraction: work ? done / work : 1, stage: 'Preparing sound' });
  const counted = async <T>(made: Promise<T>): Promise<T> => {
    const result = await made;
    done++;
    tell();
    return result;
  };
  tell();
  // The sheets are cut from this list by position, so it must keep the order of the jobs.
  const stills = await runJobs(
    inSlot,
    candidates.flatMap((candidate) =>
      MOMENTS.map((moment) => () => counted(makeStill(candidate, moment, folder))),
    ),
  );
  const images: string[] = [];
  for (let first = 0; first < stills.length; first += ROWS * MOMENTS.length) {
    const rows = stills.slice(first, first + ROWS * MOMENTS.length);
    images.push(await counted(makeSheet(rows, folder)));
  }

  // Clips from one file share a number, which the answer carries in place of the path.
  const files = [...new Set(plan.clips.map(({ path }) => path))];
  return {
    types: plan.types ?? ['Interviews'],
    clips: plan.clips.map((clip) => ({
      source: files.indexOf(clip.path),
      sourceRanges: clip.ranges,
      text: clip.text,
      duration: layDocumentary([clip], [], fps).total,
    })),
    candidates: candidates.map(({ dur, sectionId = '' }) => ({
      duration: dur,
      section: sectionId,
    })),
    images,
  };
};
