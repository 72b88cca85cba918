/*
 * Tries to put something else in each given place that is not kept, and reports how many changed
 * and why others did not.
 */
import { exchange, type Grant, type Round } from './round.ts';

const shotsOf = (count: number): string => (count === 1 ? 'One shot' : `${count} shots`);

/** Without a section each place shows something else of what it showed. */
export const exchangeAll = (round: Round, places: number[], section?: string): Grant => {
  if (places.length === 0)
    return { done: 0, reason: 'These shots carry speech. Name one by its number to exchange it.' };
  const free = places.filter((place) => !round.kept.has(place));
  if (free.length === 0) return { done: 0, reason: 'These shots are to stay as they are.' };
  // This filter does the work: `exchange` runs once for each free place. If one of three fails,
  // `done` is 2 and the reason begins with "One shot".
  const left = free.filter((place) => !exchange(round, place, section));
  if (left.length === 0) return { done: free.length, reason: '' };
  return {
    done: free.length - left.length,
    reason: `${shotsOf(left.length)} could not be exchanged: nothing else is left of that part of the day. Add footage there.`,
  };
};
