/*
 * Replaces a b-roll shot of a documentary with the next one that fits, cut to the same length.
 * Options from earlier swaps, the present shot and the newly offered ones form one pool, from
 * which nextReplacementCandidate chooses. Pool and cycle are kept on the item, so the next call
 * goes on from there.
 */
import type { CoverShot, DocumentaryEdit } from '../../../common/films/documentary.ts';
import { shotSpan } from '../../documentary/model/edit.ts';
import { brollShotOverlaps, replaceBrollShot } from '../../documentary/model/edit-items.ts';
import { nextReplacementCandidate } from '../model/replacement-cycle.ts';
import { storageClipId } from '../model/storage/clip.ts';

const CLOSE = 0.001;

/**
 * File and start alone make the identity; two options that differ in length are the same shot.
 */
const idOf = ({ file, start }: CoverShot): string => storageClipId({ file, start_in_file: start });

/** The next of the offered shots takes the place of one between speeches, and is as long. */
export const swapCoverShot =
  (id: string, offered: CoverShot[]) =>
  (edit: DocumentaryEdit): DocumentaryEdit => {
    const item = edit.items.find((other) => other.id === id);
    if (item?.kind !== 'broll') return edit;
    const { shot, swapOptions = [], swapCycle } = item;
    const options = new Map<string, CoverShot>();
    // Known options come first and the first of each id wins, so their order and stored ranges
    // outlast a new offer.
    for (const option of [...swapOptions, shot, ...offered]) {
      const { start, dur, sourceStart = start, sourceEnd = shotSpan(option).end } = option;
      // Only dur is cut to the shot's length. An option of 5 in a place of 3 gets dur 3, while
      // sourceStart and sourceEnd keep its full range.
      const candidate = { ...option, dur: shot.dur, sourceStart, sourceEnd };
      const isFit = dur >= shot.dur - CLOSE && !brollShotOverlaps(edit, candidate, id);
      if (isFit && !options.has(idOf(option))) options.set(idOf(option), candidate);
    }
    const { candidate, cycle } = nextReplacementCandidate({
      currentId: idOf(shot),
      reserves: [...options].map(([option, candidate]) => ({ id: option, shot: candidate })),
      previous: swapCycle,
    });
    const swapped = replaceBrollShot(edit, candidate?.shot, id);
    if (swapped === edit) return edit;
    const known = { swapOptions: [...options.values()], swapCycle: cycle };
    return {
      ...swapped,
      items: swapped.items.map((other) => (other.id === id ? { ...other, ...known } : other)),
    };
  };
