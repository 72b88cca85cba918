import { extname } from 'node:path';

const AUDIO_EXT = ['.wav', '.mp3', '.m4a', '.aac', '.aif', '.aiff', '.flac', '.ogg', '.wma'];

/** Holds sound alone, by its name. */
export const isAudioFile = (path: string): boolean =>
  AUDIO_EXT.includes(extname(path).toLowerCase());
