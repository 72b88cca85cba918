import type { LegacyProject } from './legacy-project.ts';

/** Milliseconds of a time that was stored as a number or as a date's text; 0 when unreadable. */
export const timeOf = (time: unknown): number => {
  const milliseconds = typeof time === 'number' ? time : Date.parse(String(time ?? ''));
  return Number.isFinite(milliseconds) ? milliseconds : 0;
};

/** Projects are listed by it: it stays when they are saved again. */
export const createdTime = ({ createdAt, savedAt }: LegacyProject): number =>
  timeOf(createdAt ?? savedAt);

/** The time of a save that follows the one before it: the clock may have been put back since. */
export const savedAfter = (before: unknown): number => Math.max(Date.now(), timeOf(before) + 1);
