import { type ApiError, type RequestOptions, request } from './request.ts';
import { SILENCE_LIMIT_MS, whileHeard } from './time-limit.ts';

/** Said in place of a service that cannot be reached for a moment. */
const GATEWAYS: ReadonlySet<number> = new Set([502, 503, 504]);

/** The line has failed; anything else is an answer of the service. */
export const isSilence = (error: unknown): boolean => {
  const { status } = error as Partial<ApiError>;
  return status === undefined || GATEWAYS.has(status);
};

/** Milliseconds since the epoch. */
let silentAt = 0;

/** When the service last left a call unanswered. */
export const lastSilence = (): number => silentAt;

/** A request that somebody waits for: it is given up once the line has been silent for so long. */
export const requestWhileHeard = async <Reply>(
  path: string,
  options?: RequestOptions,
  silenceMs = SILENCE_LIMIT_MS,
): Promise<Reply> => {
  try {
    return await whileHeard(silenceMs, (line) => request<Reply>(path, { ...options, ...line }));
  } catch (error) {
    if (isSilence(error)) silentAt = Date.now();
    throw error;
  }
};
