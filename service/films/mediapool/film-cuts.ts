/*
 * Turns shots timed in seconds into cuts counted in frames, the form the render plan needs. The
 * beginning of a cut is counted at the rate of its source, its length at the rate of the film.
 * Probes run a few at a time, yet the cuts come back in the order of the shots.
 */
import { playbackRate } from '../../../backend/tools/frame-rate.ts';
import { PICTURE, probeMedia } from '../../../backend/tools/probe-media.ts';
import { createSlots } from '../../../backend/tools/slots.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import { shotStart } from '../../../common/films/shot-start.ts';
import { createMemory } from '../../../common/memory.ts';
import type { Shot } from '../../cutting/casting.ts';
import { rotationOf } from '../../footage/rotations.ts';
import { finite, recordOf } from '../../requests/fields.ts';
import type { FilmCut } from './render-plan.ts';

export const frameOf = (time: number): number => Math.round(time * FILM_FPS);

const rateOf = async (path: string, signal: AbortSignal): Promise<number> => {
  const rates = [...PICTURE, '-show_entries', 'stream=avg_frame_rate'];
  const { streams } = await probeMedia(path, rates, { signal });
  return playbackRate(streams[0]) || FILM_FPS;
};

const PROBED_AT_ONCE = 4;

/** The shots in frames, each turned as its camera was held: so the tags say, where they are true. */
export const countCuts = async (
  shots: Shot[],
  pathOf: (file: string) => string,
  tags: unknown,
  signal: AbortSignal,
): Promise<FilmCut[]> => {
  const inTurn = createSlots(PROBED_AT_ONCE);
  const probe = ({ moment }: Shot) =>
    inTurn(async () => {
      // A probe may have waited for its turn while the job was cancelled.
      signal.throwIfAborted();
      const { file } = moment.source;
      const stretch = { path: pathOf(file), from: moment.start, to: moment.end };
      const tag = finite(recordOf(tags)[file]) ?? 0;
      return {
        sourceFps: await rateOf(stretch.path, signal),
        rotation: await rotationOf(stretch, tag, signal),
      };
    });
  // Once for each file: two shots of one clip stand the same way.
  const probed = createMemory<Pick<FilmCut, 'sourceFps' | 'rotation'>>();
  return Promise.all(
    shots.map(async (shot) => {
      const { slot, moment } = shot;
      const { file } = moment.source;
      // The stretch of whichever shot asks first settles the rotation for all shots of that file.
      const { sourceFps, rotation } = await probed(file, () => probe(shot));
      // Both ends are rounded rather than the length, so errors do not add up. At 25 frames a
      // second, slots ending at 1.03, 2.06 and 3.09 s get 26, 26 and 25 frames, 77 in all; three
      // rounded lengths would make 78.
      return {
        ...{ file, sourceFps, rotation },
        firstFrame: Math.round(shotStart(moment.start) * sourceFps),
        frames: frameOf(slot.end) - frameOf(slot.start),
      };
    }),
  );
};
