import { desktopBridge } from '../../bridge.ts';
import { noteAdded } from '../sources.ts';
import type { LiveHost } from './host.ts';

const RECORDER_AUDIO_PATTERN = /\.(?:wav|mp3|m4a|aac|aiff?|flac)$/i;
const MOST_RECORDERS = 5;

/** The sound recorders' files under a Live chapter, in the user's order. */
export interface Recorders {
  change(files: string[]): void;
  /** Takes what is sound; each file once. */
  add(paths: string[]): void;
  choose(): Promise<void>;
}

/** `tell` hears what stands in the way, or an empty text. */
export const createRecorders = (
  { part, change, movie }: LiveHost,
  tell: (message: string) => void,
): Recorders => {
  const put = (recorders: string[]): void => {
    change({ recorders, result: null });
    tell('');
  };
  const add = (paths: string[]): void => {
    const { recorders = [] } = part.getState();
    const sounds = paths.filter((path) => RECORDER_AUDIO_PATTERN.test(path));
    const next = [...new Set([...recorders, ...sounds])];
    if (next.length > MOST_RECORDERS)
      tell(`You can select up to ${MOST_RECORDERS} recorder files.`);
    else if (next.length > recorders.length) {
      void noteAdded(movie.record, sounds);
      put(next);
    }
  };
  return {
    change: put,
    add,
    choose: async () => add((await desktopBridge()?.selectAudioFiles()) ?? []),
  };
};
