/*
 * Makes a draft's film from its plan and answers with its path and what was reused. Cuts are
 * rendered side by side, then sections are joined one by one, then the film is encoded; each stage
 * reads the files of the one before, so the order is fixed. Files are made once under names that
 * hold their keys, which lets a later build skip what has not changed. Progress of all stages
 * flows into one weighted sum, while the final encode is also told on its own.
 */
import { DISK_FULL } from '../../common/bridge/deliveries.ts';
import type { DraftBuildRequest, DraftBuildResult } from '../../common/bridge/renders.ts';
import { createWorkProgress } from '../../common/progress/work-progress.ts';
import type { Page } from '../../shell/types.ts';
import type { Feature } from '../channels.ts';
import { addCache } from '../files/disk-room.ts';
import { filmProgressReporter } from '../progress/film-progress-reporter.ts';
import { MediaToolError, ranOutOfSpace } from '../tools/media-tool-error.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { lengthOf } from './cut-plan.ts';
import { renderCut } from './cuts.ts';
import { type DraftPlan, type DraftSection, draftCaches, planDraft } from './draft-plan.ts';
import { encodeFilm, filmLength } from './final-encode.ts';
import { joinFilms } from './joining.ts';
import { SHOTS_AT_ONCE } from './render-shot.ts';
import { isKept, makeOnce, renew } from './timeline-cache.ts';

/** Seconds that picture and sound may differ from the plan. */
const TOLERANCE = 0.13;
/** Joining cuts, of the work that rendering them is. */
const JOIN_WEIGHT = 0.02;

/**
 * Picture and sound are measured apart, as one can be whole while the other broke off.
 */
const assertAsPlanned = async (film: string, seconds: number): Promise<void> => {
  const { streams } = await probeMedia(film, ['-show_streams']).catch(() => {
    throw new Error('The rendered film could not be opened.');
  });
  // A stream without a duration gives NaN, which fails the comparison and counts as not whole.
  const isWhole = (kind: string) =>
    streams.some(
      ({ codec_type, duration }) =>
        codec_type === kind && Math.abs(Number(duration) - seconds) <= TOLERANCE,
    );
  if (!isWhole('video') || !isWhole('audio'))
    throw new Error('The rendered film did not match its planned duration.');
};

/**
 * Made once for the module, so drafts built at the same time share these slots.
 */
const inSlot = createSlots(SHOTS_AT_ONCE);

const renderCuts = async (
  { sections, canvas }: DraftPlan,
  onProgress: (cut: number, fraction: number) => void,
): Promise<void> => {
  const cuts = sections.flatMap((section) => section.cuts);
  const jobs = cuts.map(({ cut, source, file }, index) => async () => {
    // Equal cuts have the same file, so only one of them is rendered.
    await makeOnce(
      file,
      (target, report) => renderCut(cut, source, { canvas, target, onProgress: report }),
      (fraction) => onProgress(index, fraction),
    );
    await renew(file);
    // Told for kept cuts as well, where no rendering reports anything.
    onProgress(index, 1);
  });
  await runJobs(inSlot, jobs);
};

/** Answers whether they had not been joined before. */
const joinSection = async ({ cuts, file }: DraftSection): Promise<boolean> => {
  const isNew = await makeOnce(file, (target) =>
    joinFilms(
      cuts.map((cut) => cut.file),
      target,
    ),
  );
  await renew(file);
  return isNew;
};

/** In seconds of film. */
const weighWork = ({ sections, parts }: DraftPlan): Record<string, number> => {
  // The names must match those given to update in buildDraft. A section of 3 seconds weighs 0.06
  // beside the 3 of its cuts.
  const cuts = sections.flatMap((section) => section.cuts);
  const weights: Record<string, number> = { film: filmLength(parts) };
  for (const [index, cut] of cuts.entries()) weights[`cut-${index}`] = lengthOf([cut.cut]);
  for (const [index, section] of sections.entries())
    weights[`section-${index}`] = lengthOf(section.cuts.map(({ cut }) => cut)) * JOIN_WEIGHT;
  return weights;
};

/**
 * Makes a round's film. Its cuts and its joined sections are kept: after a change only the new shot
 * is rendered and its section joined, before the whole is encoded with its sound.
 */
const buildDraft = async (
  userData: string,
  page: Page,
  request: DraftBuildRequest,
): Promise<DraftBuildResult> => {
  const report = filmProgressReporter(page, request.progressId, 'highlights');
  const reportFilm = filmProgressReporter(page, request.progressId, 'film');
  report({ fraction: 0, stage: 'Preparing the film' });

  const reportOpening = filmProgressReporter(page, request.progressId, 'preparation');
  const plan = await planDraft(userData, request, reportOpening);
  const { film, sections, parts, soundUnavailable } = plan;
  const { documentary } = parts;
  const sourceBytes = sections.flatMap(({ cuts }) => cuts.map(({ source }) => source.size));
  const result = { ok: true as const, path: film, documentary, soundUnavailable, sourceBytes };
  const stage = 'Building the film';
  // Asked before any cut is rendered, so a kept film needs none of its parts.
  if (await isKept(film)) {
    reportFilm({ fraction: 1, stage });
    return { ...result, cached: true };
  }

  let done = 0;
  const total = request.cuts.length;
  const update = createWorkProgress(weighWork(plan), (work) => report({ ...work, done, total }));
  await renderCuts(plan, (cut, fraction) => {
    // Counts on exactly 1 coming once for each cut, or done would pass total.
    if (fraction === 1) done++;
    update(`cut-${cut}`, fraction, { stage: 'Rendering shots' });
  });

  let sectionsBuilt = 0;
  for (const [index, section] of sections.entries()) {
    if (await joinSection(section)) sectionsBuilt++;
    update(`section-${index}`, 1, { stage: 'Joining shots' });
  }

  const tellFilm = (fraction: number) => {
    update('film', fraction, { stage });
    reportFilm({ fraction, stage });
  };
  tellFilm(0);
  // The check runs on the target, within makeOnce: a film that differs from its plan raises before
  // it is kept, and is not found the next time.
  await makeOnce(
    film,
    async (target, onProgress) => {
      await encodeFilm(parts, target, onProgress);
      await assertAsPlanned(target, filmLength(parts));
    },
    tellFilm,
  );
  tellFilm(1);
  // With three sections of which one was joined now, two were reused.
  const sectionsReused = sections.length - sectionsBuilt;
  return { ...result, sectionsBuilt, sectionsReused, songEndPlan: parts.ending };
};

export const draftChannels: Feature = ({ folders }) => {
  // Only cuts and joined sections are registered as caches; the films lie in another folder.
  for (const folder of Object.values(draftCaches(folders.userData))) addCache(folder);
  return {
    'veloran-build-draft': async ({ page }, request) => {
      try {
        return await buildDraft(folders.userData, page, request);
      } catch (error) {
        // Errors with a message for the page, such as a missing source, pass unchanged. Those of
        // the media tools are logged, and the page learns only whether the disk was full.
        if (!(error instanceof MediaToolError)) throw error;
        console.error('[renders] a draft failed:', error.message);
        throw new Error(ranOutOfSpace(error.errors) ? DISK_FULL : 'ffmpeg failed');
      }
    },
  };
};
