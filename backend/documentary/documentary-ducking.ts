import type { TimeSpan } from '../../common/films/documentary.ts';
import { silenceEvents } from '../tools/silence-log.ts';

/** Music makes way for speech. */

/** Shorter pauses never let the music come up. */
const HOLD_SECONDS = 3.5;

/** Where somebody speaks, by FFmpeg's log of the silences. */
export const speechWindows = (log: string, duration: number, hold = HOLD_SECONDS): TimeSpan[] => {
  const heard: TimeSpan[] = [];
  let speaksFrom = 0;
  for (const { isStart, time } of silenceEvents(log)) {
    const at = Math.min(time, duration);
    if (isStart && at > speaksFrom) heard.push({ start: speaksFrom, end: at });
    speaksFrom = isStart ? duration : at;
  }
  if (speaksFrom < duration) heard.push({ start: speaksFrom, end: duration });

  const windows: TimeSpan[] = [];
  for (const window of heard) {
    const last = windows.at(-1);
    if (last && window.start - last.end < hold) last.end = window.end;
    else windows.push(window);
  }
  return windows;
};

const LOW = 0.12;
const EASE_SECONDS = 5;

/** The music's gain at a time: it eases down before speech, and up again behind it. */
export const duckGain = (time: number, windows: TimeSpan[]): number => {
  const amounts = windows.map(({ start, end }) => {
    const nearness = Math.min(time - start, end - time) / EASE_SECONDS + 1;
    return (1 - Math.cos(Math.PI * Math.min(1, Math.max(0, nearness)))) / 2;
  });
  return 1 - (1 - LOW) * Math.max(0, ...amounts);
};

/** Balanced: FFmpeg refuses an expression of a hundred levels. */
const greatest = (terms: string[]): string => {
  const [only = '0'] = terms;
  if (terms.length < 2) return only;
  const middle = terms.length >> 1;
  return `max(${greatest(terms.slice(0, middle))},${greatest(terms.slice(middle))})`;
};

/** The same gain in FFmpeg's words, where `t` is the time. */
export const duckExpression = (windows: TimeSpan[]): string => {
  if (windows.length === 0) return '1';
  const distances = windows.map(({ start, end }) => `min(t-${start},${end}-t)`);
  const nearness = `clip(${greatest(distances)}/${EASE_SECONDS}+1,0,1)`;
  return `1-${1 - LOW}*(1-cos(PI*${nearness}))/2`;
};
