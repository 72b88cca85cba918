import { createStore } from 'zustand/vanilla';
import { type ApiError, type RequestOptions, request } from './request.ts';
import { SILENCE_LIMIT_MS, whileHeard } from './time-limit.ts';

/** Said in place of a service that cannot be reached for a moment. */
const GATEWAYS: ReadonlySet<number> = new Set([502, 503, 504]);

/** The line has failed; anything else is an answer of the service. */
export const isSilence = (error: unknown): boolean => {
  const { status } = error as Partial<ApiError>;
  return status === undefined || GATEWAYS.has(status);
};

interface Line {
  /** The last call was left unanswered. */
  isSilent: boolean;
  /** When a call last was, in milliseconds since the epoch. */
  silentAt: number;
}

/** Whether the service can be reached, as the calls of this page find out. */
export const line = createStore<Line>(() => ({ isSilent: false, silentAt: 0 }));

/** A request that somebody waits for: it is given up once the line has been silent for so long. */
export const requestWhileHeard = async <Reply>(
  path: string,
  options?: RequestOptions,
  silenceMs = SILENCE_LIMIT_MS,
): Promise<Reply> => {
  try {
    const reply = await whileHeard(silenceMs, (heard) =>
      request<Reply>(path, { ...options, ...heard }),
    );
    line.setState({ isSilent: false });
    return reply;
  } catch (error) {
    const isSilent = isSilence(error);
    line.setState({ isSilent, ...(isSilent && { silentAt: Date.now() }) });
    throw error;
  }
};

/** The line may be there again before anybody has read that it was not. */
const READ_MS = 5000;

/** What is said of a service that does not answer is taken back once it does. */
export const whileSilent = (told: { isTold: () => boolean; takeBack: () => void }): void => {
  const isOver = (): boolean => {
    if (line.getState().isSilent) return false;
    if (told.isTold()) told.takeBack();
    return true;
  };
  setTimeout(() => {
    if (isOver()) return;
    const stop = line.subscribe(() => {
      if (isOver()) stop();
    });
  }, READ_MS);
};
