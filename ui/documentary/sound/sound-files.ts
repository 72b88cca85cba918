/*
 * Lets the user pick audio files through the desktop bridge and writes them to the script. Updates
 * are functions of the current state, so they build on what the script holds when they are
 * applied.
 */
import { desktopBridge } from '../../bridge.ts';
import { recorderList } from '../recorders/audio-files.ts';
import type { ScriptStore } from '../stored-script.ts';

/** Recordings and the song that a film of speeches takes besides its footage. */

type Choices = Pick<ScriptStore, 'change'>;

/** No file when the user gives up. */
const chooseAudio = async (): Promise<string[]> =>
  (await desktopBridge()?.selectAudioFiles()) ?? [];

export const addRecorders = ({ change }: Choices, paths: string[]): void =>
  change(({ recorders }) => ({ recorders: recorderList([...recorders, ...paths]) }));

export const chooseRecorders = async (script: Choices): Promise<void> =>
  addRecorders(script, await chooseAudio());

export const removeRecorder = ({ change }: Choices, path: string): void =>
  change(({ recorders }) => ({ recorders: recorders.filter((recorder) => recorder !== path) }));

export const chooseMusic = async ({ change }: Choices): Promise<void> => {
  // The first file is taken and the rest ignored; an empty choice leaves the earlier song alone.
  const [music] = await chooseAudio();
  if (music) change(() => ({ music }));
};

export const removeMusic = ({ change }: Choices): void => change(() => ({ music: '' }));
