import { isFootageName } from '../../common/media/footage-name.ts';

/** What a list of footage or songs knows of a file; a dropped file may have no path yet. */
export interface NamedFile {
  path?: string;
  name?: string;
}

export const AUDIO_FILE_PATTERN = /\.(mp3|wav|m4a|aac|flac|ogg|aiff|aif)$/i;

export const hasAudioExtension = (file: NamedFile | null | undefined): boolean =>
  AUDIO_FILE_PATTERN.test(file?.path || file?.name || '');

/** The small companions that a Mac leaves beside files on foreign disks. */
export const isAppleDoubleFile = (file: string | NamedFile): boolean => {
  const path = typeof file === 'string' ? file : file.path || file.name || '';
  return path.split(/[/\\]/).at(-1)?.startsWith('._') === true;
};

export const isVideoFile = (path: string): boolean =>
  isFootageName(path) && !isAppleDoubleFile(path);
