import { silenceEvents } from '../tools/silence-log.ts';

/** Seconds of silence before a song's sound starts, from FFmpeg's log of silences. */
export const parseLeadingSilence = (log: string): number => {
  const events = silenceEvents(log);
  const [first] = events;
  if (!first?.isStart || first.time > 0.02) return 0;
  const end = events.find(({ isStart }) => !isStart)?.time ?? 0;
  return end < 0.12 ? 0 : Math.round(end * 1000) / 1000;
};
