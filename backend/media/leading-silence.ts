import { sizeOf } from '../files/size-of.ts';
import { parseLeadingSilence } from '../renders/song-start-policy.ts';
import { measureSound } from '../tools/measure-sound.ts';
import { isServeSafePath } from './serve-safe.ts';

/** How long a song stays inaudible at its start; the threshold is so low that a fade-in survives. */
export const detectSongLeadingSilence = async (song: string): Promise<number> => {
  if (!isServeSafePath(song) || !(await sizeOf(song))) return 0;
  try {
    return parseLeadingSilence(await measureSound(song, 'silencedetect=noise=-90dB:d=0.12'));
  } catch {
    return 0;
  }
};
