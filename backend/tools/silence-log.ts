export interface SilenceEvent {
  isStart: boolean;
  /** Seconds. */
  time: number;
}

/** Where silences start and end by the log of FFmpeg's `silencedetect`, in its order. */
export const silenceEvents = (log: string): SilenceEvent[] =>
  [...log.matchAll(/silence_(start|end): *([\d.]+)/g)].map(([, kind, time]) => ({
    isStart: kind === 'start',
    time: Number(time),
  }));
