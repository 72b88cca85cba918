/*
 * Answers the requests to prepare sheets of candidate shots, to build the speeches and join them
 * before the highlights, and to preview. The highlights set the canvas and the frame rate, so
 * buildFilm probes them first, passes both to buildDocumentary and hands its result to
 * joinDocumentary. Each kind of request has a folder of its own under the user's data.
 */
import { join } from 'node:path';
import type { SpeechFilm, SpeechFilmRequest } from '../../common/bridge/documentary.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import { createWorkProgress, type ReportWork } from '../../common/progress/work-progress.ts';
import type { Feature } from '../channels.ts';
import { filmProgressReporter } from '../progress/film-progress-reporter.ts';
import { playbackRate } from '../tools/frame-rate.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { prepareBroll } from './contact-sheets.ts';
import { buildDocumentary, DOCUMENTARY_FOLDER } from './documentary-build.ts';
import { joinDocumentary } from './documentary-join.ts';
import { documentaryPreview } from './documentary-preview.ts';

/** What the films of speeches must fit. */
const readHighlights = async (path: string) => {
  const { streams, format } = await probeMedia(path, ['-show_streams', '-show_format']);
  const picture = streams.find(({ codec_type }) => codec_type === 'video');
  const hasSound = streams.some(({ codec_type }) => codec_type === 'audio');
  if (!picture || !hasSound) throw new Error('Missing highlight video or audio');
  const fps = playbackRate(picture);
  if (!fps) throw new Error('Invalid frame rate');
  // The picture stream's own duration comes first, the container's only where the stream states
  // none; Number turns FFprobe's text into seconds.
  const { width = 0, height = 0, duration = format.duration } = picture;
  return { path, fps, canvas: { width, height } satisfies Canvas, duration: Number(duration) };
};

/** The highlights with the speeches before them, as one film. */
const buildFilm = async (
  { highlights: path, ...request }: SpeechFilmRequest,
  { folder, report }: { folder: string; report: ReportWork },
): Promise<SpeechFilm> => {
  // Without speeches the highlights are answered as they are, neither probed nor rendered again.
  if (request.plan.clips.length === 0) return { path };
  const highlights = await readHighlights(path);
  // Building and joining weigh the same, however long either takes.
  const update = createWorkProgress({ build: 1, join: 1 }, report);
  const { canvas, fps } = highlights;
  const documentary = await buildDocumentary(request, {
    ...{ folder, canvas, fps },
    report: ({ fraction, ...detail }) => update('build', fraction, detail),
  });
  const onProgress = (fraction: number) => update('join', fraction, { stage: 'Joining the film' });
  const joined = await joinDocumentary(documentary, highlights, { folder, onProgress });
  onProgress(1);
  // The outer path is the joined film, while highlightsPath keeps the highlights without the
  // speeches and documentary.path the speeches alone.
  return { path: joined, documentary: { ...documentary, highlightsPath: path } };
};

export const documentaryChannels: Feature = ({ folders: { userData } }) => ({
  'documentary-broll-prepare': async ({ page }, request) => {
    // The default is worked out only when the request brings no fps, so the highlights are probed
    // just in that case.
    const { fps = (await readHighlights(request.highlights ?? '')).fps, progressId } = request;
    const folder = join(userData, 'documentary-broll-v1');
    const report = filmProgressReporter(page, progressId, 'preparation');
    return prepareBroll(request, { fps, folder, report });
  },
  'documentary-build': ({ page }, request) => {
    const report = filmProgressReporter(page, request.progressId, 'documentary');
    return buildFilm(request, { folder: join(userData, DOCUMENTARY_FOLDER), report });
  },
  'documentary-preview': (_caller, request) =>
    documentaryPreview(request, join(userData, 'documentary-preview-v1')),
});
