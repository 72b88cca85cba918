import type { MulticamSegment, ReviewRange } from '../../../common/films/multicam-cut.ts';
import { ENVELOPE_RATE } from '../../../common/sound/envelope.ts';
import { runningSums } from '../../../common/sound/normalize.ts';

/** A camera's file on the ceremony's clock; times in seconds. */
export type PlacedFile = {
  file: string;
  start: number;
  end: number;
  /** Seconds of the clock in one of the file. */
  scale: number;
  /** Its sound was hard to match. */
  isUnsure: boolean;
};

export type PlacedCamera = { isMain: boolean; files: PlacedFile[] };

export type Ceremony = {
  cameras: PlacedCamera[];
  /** How loud the main sound is, from the clock's beginning on. */
  loudness: Float64Array;
  fps: number;
};

export type CeremonyCut = {
  /** Where the cut begins on the clock. */
  t0: number;
  segments: MulticamSegment[];
  reviewRanges: ReviewRange[];
};

/** Seconds for which a camera is seen; the main one stays longer. */
const SHORTEST = 4;
const MAIN = { from: 7, to: 12 };
const OTHER = { from: SHORTEST, to: 8 };

const QUIET = 0.4;
const STEP = 0.05;

/** A change in a pause disturbs no word. */
const createQuietest = (loudness: Float64Array) => {
  const sums = runningSums(loudness);
  const sumTo = (time: number): number => {
    const at = Math.round(time * ENVELOPE_RATE);
    return sums[Math.min(sums.length - 1, Math.max(0, at))] as number;
  };
  const around = (time: number): number => sumTo(time + QUIET / 2) - sumTo(time - QUIET / 2);
  return (from: number, to: number): number => {
    let best = from;
    for (let time = from; time <= to; time += STEP) if (around(time) < around(best)) best = time;
    return best;
  };
};

type Running = { camera: PlacedCamera; file: PlacedFile };

/** Changes between the cameras that run, in pauses, and comes back to the main one again and again. */
export const planCut = ({ cameras, loudness, fps }: Ceremony): CeremonyCut => {
  const files = cameras.flatMap((camera) => camera.files);
  const t0 = Math.max(0, Math.min(...files.map(({ start }) => start)));
  const end = Math.min(loudness.length / ENVELOPE_RATE, Math.max(...files.map((file) => file.end)));
  const total = Math.floor((end - t0) * fps);
  const quietest = createQuietest(loudness);
  const cut: CeremonyCut = { t0, segments: [], reviewRanges: [] };
  const seenAt = new Map<PlacedCamera, number>();
  let last: Running | undefined;

  const runningAt = (time: number, until: number): Running[] =>
    cameras.flatMap((camera) => {
      const file = camera.files.find(({ start, end }) => start <= time && end >= until);
      return file ? [{ camera, file }] : [];
    });
  const choose = (time: number): Running | undefined => {
    const lasting = runningAt(time, Math.min(end, time + SHORTEST));
    const running = lasting.length > 0 ? lasting : runningAt(time, time + 1 / fps);
    const [longestAgo] = running
      .filter(({ camera }) => camera !== last?.camera && !camera.isMain)
      .sort((a, b) => (seenAt.get(a.camera) ?? -1) - (seenAt.get(b.camera) ?? -1));
    const main = running.find(({ camera }) => camera.isMain);
    return (last?.camera.isMain ? longestAgo : main) ?? main ?? longestAgo ?? running[0];
  };
  const review = (from: number, to: number, reason: string, severity: 'warning' | 'error') => {
    cut.reviewRanges.push({ start: from / fps, end: to / fps, reason, severity });
  };

  for (let at = 0; at < total; ) {
    const now = t0 + at / fps;
    const next = choose(now);
    if (!next) {
      const begin = Math.min(end, ...files.map(({ start }) => start).filter((time) => time > now));
      const until = Math.min(total, Math.max(at + 1, Math.ceil((begin - t0) * fps)));
      cut.segments.push({ src: '', in: 0, dur: (until - at) / fps, black: true });
      review(at, until, 'No camera was running here', 'error');
      at = until;
      last = undefined;
      continue;
    }
    const { camera, file } = next;
    const latest = Math.min(end, file.end);
    const { from, to } = camera.isMain ? MAIN : OTHER;
    const left = latest - now;
    // What is left over is long enough to be seen.
    const change = left > to ? quietest(now + from, now + Math.min(to, left - SHORTEST)) : latest;
    const until = Math.min(total, Math.max(at + 1, Math.floor((change - t0) * fps + 1e-6)));
    const segment = cut.segments.at(-1);
    if (segment && last?.file === file) segment.dur += (until - at) / fps;
    else
      cut.segments.push({
        ...{ src: file.file, in: (now - file.start) / file.scale, dur: (until - at) / fps },
      });
    if (file.isUnsure) review(at, until, 'The sound of this camera was hard to match', 'warning');
    seenAt.set(camera, at);
    last = next;
    at = until;
  }
  return cut;
};
