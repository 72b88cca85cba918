import { createSlots } from '../tools/slots.ts';
import { SHOTS_AT_ONCE } from './render-shot.ts';
import { makeOnce } from './timeline-cache.ts';

type ReportFraction = (fraction: number) => void;

/** What a film is put together from: a cut, its sound. */
export interface FilmPiece {
  /** Where it is kept. */
  file: string;
  /** How much of the work it is, in seconds of film. */
  weight: number;
  render: (target: string, onProgress: ReportFraction) => Promise<void>;
}

const inSlot = createSlots(SHOTS_AT_ONCE);

/**
 * Makes the pieces that are not there yet and answers their files. After a failure no other begins,
 * and that failure is raised once none is under way any more.
 */
export const renderPieces = async (
  pieces: FilmPiece[],
  onProgress: (file: string, fraction: number) => void,
): Promise<Set<string>> => {
  const made = new Set<string>();
  let failure: { reason: unknown } | null = null;
  const make = async ({ file, render }: FilmPiece): Promise<void> => {
    const inTurn = (work: string, report: ReportFraction) =>
      inSlot(async () => {
        if (failure) throw failure.reason;
        try {
          await render(work, report);
        } catch (reason) {
          // Noted before the slot is free for the next.
          failure ??= { reason };
          throw reason;
        }
      });
    if (await makeOnce(file, inTurn, (fraction) => onProgress(file, fraction))) made.add(file);
    onProgress(file, 1);
  };
  const results = await Promise.allSettled(pieces.map(make));
  for (const result of results) if (result.status === 'rejected') throw result.reason;
  return made;
};
