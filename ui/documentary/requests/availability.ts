import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SoundType } from '../../../common/films/documentary.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';
import { pause } from '../../shared/pause.ts';
import { chosenSoundTypes } from '../model/sound-types.ts';

export interface Availability {
  /** The service has answered, or could not be reached. */
  ready: boolean;
  enabled: boolean;
  types: SoundType[];
}

const ASK_EVERY_MS = 30_000;
const OFF: Availability = { ready: false, enabled: false, types: ['Interviews'] };

/** Milliseconds since the epoch. */
let lastSilence = 0;

/** Null when the service cannot be reached. */
const ask = async (): Promise<Availability | null> => {
  try {
    const { enabled, types } = await requestWhileHeard<{ enabled: unknown; types: unknown }>(
      '/documentary/availability',
    );
    return { ready: true, enabled: enabled === true, types: chosenSoundTypes(types) };
  } catch {
    lastSilence = Date.now();
    return null;
  }
};

const LOOK_AGAIN_MS = 15_000;

/**
 * Waits for a service that is away, or was at some time since the failed work began: its last call
 * may fail only when the others are answered again. False where something else has failed.
 */
export const outageEnds = async (isWanted: () => boolean, since: number): Promise<boolean> => {
  if (await ask()) return isWanted() && lastSilence >= since;
  while (isWanted()) {
    await pause(LOOK_AGAIN_MS);
    if (isWanted() && (await ask())) return isWanted();
  }
  return false;
};

export interface DocumentaryAvailability {
  state: StoreApi<Availability>;
  /** Waits for an answer where there was none yet; null while the service cannot be reached. */
  know(): Promise<Availability | null>;
  follow(): () => void;
}

/** Whether the service makes documentaries, and of what. */
export const createDocumentaryAvailability = (): DocumentaryAvailability => {
  const state = createStore<Availability>(() => OFF);
  let isAnswered = false;

  /** What the service has said holds while it is silent: else a film would lose its speech. */
  const take = (answer: Availability | null): void => {
    if (answer || !isAnswered) state.setState(answer ?? { ...OFF, ready: true });
    isAnswered ||= answer !== null;
  };

  return {
    state,
    know: async () => {
      if (!isAnswered) take(await ask());
      return isAnswered ? state.getState() : null;
    },
    follow: () => {
      let isFollowing = true;
      const look = async () => {
        const answer = await ask();
        if (isFollowing) take(answer);
      };
      void look();
      const timer = setInterval(() => void look(), ASK_EVERY_MS);
      return () => {
        isFollowing = false;
        clearInterval(timer);
      };
    },
  };
};
