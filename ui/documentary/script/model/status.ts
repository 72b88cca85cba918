import type { AudioScanState, SpokenMap } from '../../../../common/films/sound-map.ts';

/** Of the film's sound; "waiting" for a recorder's drive, "unavailable" where the service makes no such films. */
export type SoundStatus = AudioScanState['status'] | 'waiting' | 'unavailable';

/** What the page around a script is told. */
export type ScriptStatus = 'idle' | 'preparing' | 'done' | 'empty' | 'failed';

export interface ScriptSituation {
  sound: SoundStatus;
  /** The service could not say what may be used. */
  hasError: boolean;
  map: SpokenMap | null;
  /** Null until the service's proposals are known. */
  options: unknown[] | null;
  busy: boolean;
  /** Clips that go into the film. */
  selected: number;
}

export const hasSpeech = (map: SpokenMap | null): boolean =>
  map?.files.some(({ utterances }) => utterances?.length) ?? false;

export const scriptStatus = (situation: ScriptSituation): ScriptStatus => {
  const { sound, hasError, map, options, busy, selected } = situation;
  if (sound === 'unavailable') return 'empty';
  if (sound === 'failed' || hasError) return 'failed';
  if (sound === 'done' && map && !hasSpeech(map)) return 'empty';
  if (options) return options.length > 0 || selected > 0 ? 'done' : 'empty';
  return sound === 'preparing' || sound === 'waiting' || busy ? 'preparing' : 'idle';
};
