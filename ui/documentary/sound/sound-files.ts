import { desktopBridge } from '../../bridge.ts';
import { placesBeside } from '../../film/model/moved-files.ts';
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
  const [music] = await chooseAudio();
  if (music) change(() => ({ music }));
};

export const removeMusic = ({ change }: Choices): void => change(() => ({ music: '' }));

/** Recordings and songs often lie beside the footage: where those are that went away with it. */
export const findSoundFiles = async (
  paths: string[],
  moved: ReadonlyMap<string, string>,
): Promise<Map<string, string>> => {
  const places = placesBeside(moved, paths);
  const there = await desktopBridge()
    ?.checkFilesExist(places.flat())
    .catch(() => null);
  return new Map(places.filter((_place, at) => there?.[at * 2] === false && there[at * 2 + 1]));
};
