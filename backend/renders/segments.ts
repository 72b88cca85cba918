/*
 * Turns one entry of a timeline into a small film of its own, named by a hash of what shapes its
 * picture. The source's path, size and time are read first, because the name needs them. Clips and
 * black go through the same renderer with the same encoder settings, so that the results can be
 * joined.
 */
import { join } from 'node:path';
import type { TimelinePreviewEntry } from '../../common/bridge/renders.ts';
import { shotStart } from '../../common/films/shot-start.ts';
import { isFootageName } from '../../common/media/footage-name.ts';
import { enterShot } from '../tools/clip-entry.ts';
import { speedOf, usedSource } from './cut-plan.ts';
import { renderShot, X264 } from './render-shot.ts';
import { blackSource, shotFilters } from './shot-filters.ts';
import { readSource, readVersion, type SourceVersion } from './sources.ts';
import { makeOnce, veloranTimelineHash } from './timeline-cache.ts';

export interface PreviewFormat {
  width: number;
  height: number;
  fps: number;
}

export interface PreviewEntry extends Required<TimelinePreviewEntry> {}

/** Small and quick to make, on a Mac by its own encoder. */
const ENCODER =
  process.platform === 'darwin'
    ? [
        ...['-c:v', 'h264_videotoolbox', '-profile:v', 'main'],
        ...['-b:v', '1800k', '-maxrate', '2400k', '-bufsize', '3600k'],
      ]
    : [...X264, '-preset', 'ultrafast', '-crf', '27'];

const round4 = (seconds: number): number => Number(seconds.toFixed(4));

/**
 * Without a source its start is left out too, so black stretches of the same length, speed and
 * format share a file wherever they stand in a timeline.
 */
const segmentKey = (
  entry: PreviewEntry,
  source: SourceVersion | null,
  { width, height, fps }: PreviewFormat,
): string =>
  veloranTimelineHash({
    source: source && {
      path: source.path,
      size: source.size,
      mtimeMs: Math.round(source.mtimeMs),
      sourceStart: entry.sourceStart,
    },
    duration: round4(entry.duration),
    sourceDuration: round4(entry.sourceDuration),
    speed: entry.speed,
    width,
    height,
    fps,
    platform: process.platform,
    version: 6,
  });

/** One stretch of the preview, from the cache where it was made before; black without a source. */
export const buildSegment = async (
  folder: string,
  entry: PreviewEntry,
  format: PreviewFormat,
): Promise<string> => {
  const { path, sourceStart, duration, speed } = entry;
  const { fps } = format;
  const source = isFootageName(path) ? await readVersion(path).catch(() => null) : null;
  const segment = join(folder, `${segmentKey(entry, source, format)}.mp4`);
  await makeOnce(segment, async (target) => {
    // A black stretch of 30.01 seconds leaves a part of 0.01, which at 24 frames a second rounds
    // to none; it still gets one frame.
    const run = {
      ...{ fps, target, frames: Math.max(1, Math.round(duration * fps)) },
      // A key frame every second, so that the page can jump anywhere.
      encoder: [...ENCODER, '-g', String(fps), '-keyint_min', String(fps)],
    };
    if (!source)
      return renderShot({ input: { lavfi: blackSource(format, fps) }, filters: 'null', ...run });
    // The options go in front of the input, and the rest tells the filters where the source was
    // entered, so both must come from the same call.
    const { options, ...place } = enterShot(path, shotStart(sourceStart, speedOf(speed)));
    // What is wrong with a clip that cannot be read, the render tells.
    const picture = await readSource(path).catch(() => null);
    // Without a readable picture, rate and colours are absent: the filters then reckon with the
    // film's own rate and do not convert the colours' coding.
    const filters = shotFilters({
      ...{ canvas: format, fps, speed: speedOf(speed), entry: place },
      ...{ sourceSeconds: usedSource(entry), rate: picture?.rate, colours: picture?.colours },
    });
    const { isInterlaced } = picture ?? {};
    return renderShot({ input: { options, source: { ...source, isInterlaced } }, filters, ...run });
  });
  return segment;
};
