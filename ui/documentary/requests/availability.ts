import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SoundType } from '../../../common/films/documentary.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';
import { chosenSoundTypes } from '../model/sound-types.ts';

export interface Availability {
  /** 'unreached': it has never answered, and what is said here is a guess. */
  answer: 'asked' | 'unreached' | 'known';
  enabled: boolean;
  types: SoundType[];
}

const ASK_EVERY_MS = 30_000;
const OFF: Availability = {
  answer: 'asked',
  enabled: false,
  types: ['Interviews'],
};

/** Null when the service cannot be reached. */
const ask = async (): Promise<Availability | null> => {
  try {
    const { enabled, types } = await requestWhileHeard<{ enabled: unknown; types: unknown }>(
      '/documentary/availability',
    );
    return {
      answer: 'known',
      enabled: enabled === true,
      types: chosenSoundTypes(types),
    };
  } catch {
    return null;
  }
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
    if (answer || !isAnswered) state.setState(answer ?? { ...OFF, answer: 'unreached' });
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
