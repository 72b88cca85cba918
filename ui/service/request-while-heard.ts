import { type RequestOptions, request } from './request.ts';
import { SILENCE_LIMIT_MS, whileHeard } from './time-limit.ts';

/** A request that somebody waits for: it is given up once the line has been silent for so long. */
export const requestWhileHeard = <Reply>(
  path: string,
  options?: RequestOptions,
  silenceMs = SILENCE_LIMIT_MS,
): Promise<Reply> => whileHeard(silenceMs, (line) => request<Reply>(path, { ...options, ...line }));
