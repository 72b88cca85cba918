/*
 * Answers a page's request for a timeline preview with one joined film from a disk cache. The
 * request is cleaned and bounded first, and the cleaned values both make up the film's name and go
 * to the builders. Only a film that is not there yet has its segments built, a few at a time, and
 * joined. Failures come back as an answer instead of a rejection.
 */
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  TimelinePreviewEntry,
  TimelinePreviewRequest,
  TimelinePreviewResult,
} from '../../common/bridge/renders.ts';
import { push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { addCache } from '../files/disk-room.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { speedOf } from './cut-plan.ts';
import { joinFilms } from './joining.ts';
import { SHOTS_AT_ONCE } from './render-shot.ts';
import { buildSegment, type PreviewEntry, type PreviewFormat } from './segments.ts';
import { makeOnce, renew, veloranTimelineHash } from './timeline-cache.ts';

const MOST_ENTRIES = 500;
const KEPT_TIMELINES = 12;
const KEPT_SEGMENTS = 1200;

/**
 * Zero counts as absent, like anything that is not a number, and takes the usual value, which is
 * then held to the bounds too: a missing fps gives 24, one of 60 gives 30, and a missing duration,
 * whose usual is 0, gives 0.04.
 */
const within = (value: unknown, least: number, most: number, usual: number): number =>
  Math.min(most, Math.max(least, Number(value) || usual));

/** The encoder takes even sides only. */
const evenly = (length: number): number => 2 * Math.round(length / 2);

/**
 * The bounds of both sides are even, so rounding cannot leave them: a width of 853 becomes 854,
 * and one of 5000 becomes 1280.
 */
const formatOf = ({ width, height, fps }: TimelinePreviewRequest): PreviewFormat => ({
  width: evenly(within(width, 320, 1280, 960)),
  height: evenly(within(height, 180, 720, 540)),
  fps: Math.round(within(fps, 20, 30, 24)),
});

/** Seconds of any film. */
const LONGEST = 3600;

const entryOf = (entry: TimelinePreviewEntry, index: number): PreviewEntry => {
  const duration = within(entry.duration, 0.04, LONGEST, 0);
  return {
    key: entry.key ?? String(index),
    path: typeof entry.path === 'string' ? entry.path : '',
    sourceStart: Math.max(0, Number(entry.sourceStart) || 0),
    duration,
    speed: speedOf(entry.speed),
    sourceDuration: within(entry.sourceDuration, 0.04, LONGEST, duration),
  };
};

const BLACK_SECONDS = 30;

/** A long stretch of black repeats a short one, which is made once for all films. */
const inParts = (entry: PreviewEntry): PreviewEntry[] => {
  const { path, duration } = entry;
  if (path) return [entry];
  // 70 seconds become parts of 30, 30 and 10; the two full ones get the same segment key and so
  // share one file.
  return Array.from({ length: Math.ceil(duration / BLACK_SECONDS) }, (_, index) => {
    const seconds = Math.min(BLACK_SECONDS, duration - index * BLACK_SECONDS);
    return { ...entry, duration: seconds, sourceDuration: seconds };
  });
};

const keepNewest = async (folder: string, most: number): Promise<void> => {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.mp4'));
  if (names.length <= most) return;
  const read = async (name: string) => {
    const file = join(folder, name);
    return { file, time: (await stat(file)).mtimeMs };
  };
  const files = await Promise.all(names.map(read));
  files.sort((one, other) => other.time - one.time);
  await Promise.all(files.slice(most).map(({ file }) => rm(file, { force: true })));
};

export const previewChannels: Feature = ({ folders }) => {
  const cache = join(folders.userData, 'veloran_timeline_cache');
  const [segments, timelines] = [join(cache, 'segments'), join(cache, 'timelines')];
  for (const folder of [segments, timelines]) addCache(folder);

  const buildPreview = async (
    request: TimelinePreviewRequest,
    report: (progress: { completed: number; total: number }) => void,
  ): Promise<TimelinePreviewResult> => {
    const given = Array.isArray(request.entries) ? request.entries : [];
    if (given.length === 0) return { ok: false, error: 'empty timeline' };
    const entries = given.slice(0, MOST_ENTRIES).map(entryOf).flatMap(inParts);
    if (entries.every(({ path }) => !path))
      return { ok: false, error: 'timeline has no selected shots' };

    const format = formatOf(request);
    // The entries' own keys go into this hash but not into a segment's, so a timeline that differs
    // only in them is a new film of the same segments.
    const key = veloranTimelineHash({ entries, options: format, version: 4 });
    const path = join(timelines, `${key}.mp4`);
    let completed = 0;
    const isNew = await makeOnce(path, async (target) => {
      const build = async (entry: PreviewEntry) => {
        const segment = await buildSegment(segments, entry, format);
        await renew(segment);
        // Segments may finish in any order, so this tells how many are done, not which; one from
        // the cache counts as well.
        report({ completed: ++completed, total: entries.length });
        return segment;
      };
      // Each job is a function, so making the list starts nothing and the slots can limit how many
      // run at once.
      const jobs = entries.map((entry) => () => build(entry));
      await joinFilms(await runJobs(createSlots(SHOTS_AT_ONCE), jobs), target);
    });
    await renew(path);
    // Clearing waits until the join is over, since the join reads the segments; a failure here is
    // swallowed because the film is already made.
    if (isNew) {
      await keepNewest(timelines, KEPT_TIMELINES).catch(() => {});
      await keepNewest(segments, KEPT_SEGMENTS).catch(() => {});
    }
    return { ok: true, path, cached: !isNew };
  };

  return {
    'build-veloran-timeline-preview': async ({ page }, request) => {
      try {
        return await buildPreview(request, (progress) =>
          push(page, 'veloran-timeline-preview-progress', progress),
        );
      } catch (error) {
        return { ok: false, error: (error as Error).message };
      }
    },
  };
};
