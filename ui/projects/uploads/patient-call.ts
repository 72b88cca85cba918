import { errorMessage } from '../../../common/coded-error.ts';
import { LONGEST_OUTAGE_MS } from '../../../common/longest-outage.ts';
import type { Cancellation } from '../../../common/single-flight.ts';
import { isSilence } from '../../service/request-while-heard.ts';
import { useSession } from '../../service/session.ts';
import { inAttempts } from './attempts.ts';
import { uploadError } from './upload-errors.ts';

/** Calls that fail farther apart have met two outages. */
const LONGEST_GAP_MS = 60_000;

/** The service is out of reach for all uploads of the page, or for none. */
let outage = { since: 0, last: 0 };

const noteFailure = (): void => {
  const now = Date.now();
  outage = { since: now - outage.last > LONGEST_GAP_MS ? now : outage.since, last: now };
};

/** The service refused; anything else is a line that failed. */
export const isAnswer = (error: unknown): boolean => {
  const { status } = error as { status?: number };
  // The token may have run out just when the line did: then it is renewed with a later call.
  if (status === 401) return useSession.getState().hasExpired;
  return !isSilence(error);
};

/** An upload of hours does not fail over minutes without a line; what the service answers stands. */
export const callPatiently = <Answer>(
  call: () => Promise<Answer>,
  signal?: Cancellation | null,
): Promise<Answer> =>
  inAttempts(
    async () => {
      try {
        const answer = await call();
        outage.last = 0;
        return answer;
      } catch (error) {
        if (isAnswer(error)) throw error;
        noteFailure();
        throw uploadError(errorMessage(error), 'network_error');
      }
    },
    (error) => isAnswer(error) || outage.last - outage.since > LONGEST_OUTAGE_MS,
    signal,
  );
