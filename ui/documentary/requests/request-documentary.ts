import { codedError } from '../../../common/coded-error.ts';
import type {
  BrollPreparation,
  BrollSelection,
  SoundType,
} from '../../../common/films/documentary.ts';
import type { Utterance } from '../../../common/films/sound-map.ts';
import type { FilmWishes } from '../../../common/films/wishes.ts';
import { callPatiently } from '../../projects/uploads/patient-call.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';
import { SILENCE_LIMIT_MS } from '../../service/time-limit.ts';
import { pause } from '../../shared/pause.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { parseStored } from '../../shared/stored-json.ts';
import { createWaitingTime } from '../../shared/waiting-time.ts';
import type { DocumentarySpeechResult } from '../model/excerpts.ts';
import { SOUND_UNAVAILABLE } from '../model/sound-gate.ts';

/** Has the service choose a documentary's speeches or pictures. */

interface Requests {
  speech: {
    /** One source for each file of the sound map, in its order. */
    body: { types: SoundType[]; sources: { utterances: Utterance[] }[] };
    result: DocumentarySpeechResult;
  };
  broll: {
    body: BrollPreparation & { preferences: FilmWishes };
    result: BrollSelection;
  };
}

/** How far a request came; kept under the id that its first call was answered with. */
interface Attempt {
  attempt: number;
  /** Null until the service knows of the retry. */
  id: string | null;
  retryToken?: string;
  /** The service failed three times. */
  failed?: boolean;
  /** Milliseconds since the epoch. */
  failedAt?: number;
}

const PREFIX = 'tovix.documentary.request.';
const ATTEMPTS = 3;
const LOOK_EVERY_MS = 4000;
/** Bytes in a millisecond. Pictures go up with a question: nothing is heard meanwhile. */
const SLOWEST_LINE = 20;
const TIME_LIMIT_MS = 60 * 60_000;
/** The service may be repaired by then: who asks again finds it trying. */
const FAILED_FOR_MS = 5 * 60_000;
const REFUSALS = [401, 403, 404, 409, 422];

const soundUnavailable = () =>
  codedError(SOUND_UNAVAILABLE, 'SOUND_UNAVAILABLE', { retryable: false });

const isFinal = (error: unknown): boolean => {
  const { status = 0, retryable } = error as { status?: number; retryable?: boolean };
  return retryable === false || REFUSALS.includes(status);
};

const keep = (key: string, attempt: Attempt): Attempt => {
  try {
    safeLocalStorage?.setItem(key, JSON.stringify(attempt));
  } catch {
    // A full storage costs the request its place after a reload, not its answer.
  }
  return attempt;
};

const nextAttempt = ({ attempt }: Attempt): Attempt => ({
  attempt: attempt + 1,
  id: null,
  retryToken: crypto.randomUUID(),
});

export const requestDocumentary = async <Kind extends keyof Requests>(
  kind: Kind,
  body: Requests[Kind]['body'],
  /** Whoever asks again is not told of the last failure. */
  { again = false } = {},
): Promise<Requests[Kind]['result']> => {
  const silenceMs = SILENCE_LIMIT_MS + JSON.stringify(body).length / SLOWEST_LINE;
  const post = (query = '') =>
    requestWhileHeard<{ id: string }>(
      `/documentary/${kind}${query}`,
      { method: 'POST', body },
      silenceMs,
    );
  // A film that is made just when the service is away for a minute would lose its speech.
  const { id } = await (kind === 'broll' ? callPatiently(post) : post());
  const key = PREFIX + id;
  const known = parseStored<Attempt>(safeLocalStorage?.getItem(key) ?? null);
  const { failed, failedAt = Date.now() } = known ?? {};
  if (!again && failed && Date.now() - failedAt < FAILED_FOR_MS) throw soundUnavailable();
  let state: Attempt = known && !failed ? known : { attempt: 1, id };
  const waiting = createWaitingTime(TIME_LIMIT_MS);
  while (!waiting.isOver()) {
    try {
      if (!state.id) {
        const retried = await post(`?retry=${encodeURIComponent(state.retryToken ?? '')}`);
        state = keep(key, { attempt: state.attempt, id: retried.id });
      }
      const path = `/documentary/result/${encodeURIComponent(state.id ?? '')}`;
      const reply = await requestWhileHeard<{ status: string; result: Requests[Kind]['result'] }>(
        path,
      );
      if (reply.status === 'done') return reply.result;
      if (reply.status === 'failed') {
        if (state.attempt >= ATTEMPTS) {
          keep(key, { ...state, failed: true, failedAt: Date.now() });
          throw soundUnavailable();
        }
        state = keep(key, nextAttempt(state));
        continue;
      }
    } catch (error) {
      if (isFinal(error)) throw error;
    }
    await pause(LOOK_EVERY_MS);
  }
  throw soundUnavailable();
};
