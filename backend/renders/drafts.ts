import type { DraftBuildRequest, DraftBuildResult } from '../../common/bridge/renders.ts';
import { createWorkProgress } from '../../common/progress/work-progress.ts';
import type { Page } from '../../shell/types.ts';
import type { Feature } from '../channels.ts';
import { filmProgressReporter } from '../progress/film-progress-reporter.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { type DraftPlan, planDraft } from './draft-plan.ts';
import { type FilmPiece, renderPieces } from './film-pieces.ts';
import { joinFilms } from './joining.ts';
import { makeOnce, usableCachedMovie } from './timeline-cache.ts';

/** Seconds that picture and sound may differ from the plan. */
const TOLERANCE = 0.13;
/** Joining the cuts, of the work that rendering them is. */
const JOIN_WEIGHT = 0.02;

const assertAsPlanned = async (film: string, seconds: number): Promise<void> => {
  const { streams } = await probeMedia(film, ['-show_streams']).catch(() => {
    throw new Error('The rendered film could not be opened.');
  });
  const isWhole = (kind: string) =>
    streams.some(
      ({ codec_type, duration }) =>
        codec_type === kind && Math.abs(Number(duration) - seconds) <= TOLERANCE,
    );
  if (!isWhole('video') || !isWhole('audio'))
    throw new Error('The rendered film did not match its planned duration.');
};

const joinDraft = async ({ film, sections, end, sound, seconds }: DraftPlan): Promise<void> => {
  await makeOnce(film, async (target) => {
    const films = [...sections.flat(), ...end].map(({ file }) => file);
    await joinFilms(films, { target, soundFile: sound.file });
    await assertAsPlanned(target, seconds);
  });
};

/**
 * Makes a round's film. Its cuts and its sound are kept: after a change only what is new is
 * rendered, and nothing is encoded a second time.
 */
const buildDraft = async (
  userData: string,
  page: Page,
  request: DraftBuildRequest,
): Promise<DraftBuildResult> => {
  const { progressId, documentary } = request;
  const report = filmProgressReporter(page, progressId, 'highlights');
  const reportFilm = filmProgressReporter(page, progressId, 'film');
  report({ fraction: 0, stage: 'Preparing the film' });

  const plan = await planDraft(userData, request);
  const { film, seconds, songEndPlan, sound, sections, end } = plan;
  const result = {
    ok: true as const,
    path: film,
    documentary: null,
    // Documentaries cannot be built yet: their film is made without them.
    soundUnavailable: Boolean(documentary?.soundUnavailable || documentary?.plan?.clips.length),
  };
  const stage = 'Building the film';
  if (usableCachedMovie(film)) {
    reportFilm({ fraction: 1, stage });
    return { ...result, cached: true };
  }

  const cuts = sections.flat();
  // The sound first: nothing else may wait for its one long run in the end.
  const pieces = [sound, ...cuts, ...end];
  const weights = Object.fromEntries(pieces.map(({ file, weight }) => [file, weight]));
  const ready = new Set<string>();
  const update = createWorkProgress({ ...weights, join: seconds * JOIN_WEIGHT }, (work) => {
    const done = cuts.filter(({ file }) => ready.has(file)).length;
    report({ ...work, done, total: cuts.length });
  });
  const made = await renderPieces(pieces, (file, fraction) => {
    if (fraction === 1) ready.add(file);
    update(file, fraction, { stage: 'Rendering shots' });
  });

  reportFilm({ fraction: 0, stage });
  await joinDraft(plan);
  update('join', 1, { stage });
  reportFilm({ fraction: 1, stage });

  const isNew = (section: FilmPiece[]) => section.some(({ file }) => made.has(file));
  const sectionsBuilt = sections.filter(isNew).length;
  const sectionsReused = sections.length - sectionsBuilt;
  return { ...result, sectionsBuilt, sectionsReused, songEndPlan };
};

export const draftChannels: Feature = ({ folders }) => ({
  'veloran-build-draft': async ({ page }, request) => {
    try {
      return await buildDraft(folders.userData, page, request);
    } catch (error) {
      if (!(error instanceof MediaToolError)) throw error;
      console.error('[renders] a draft failed:', error.message);
      throw new Error('ffmpeg failed');
    }
  },
});
