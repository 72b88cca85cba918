import type { SourceFile, SourceNotes } from '../../common/media/source.ts';
import { mapSame } from '../shared/keep-identity.ts';

/** Files with the sizes that are noted of them, which tell them from others of their names. */
export const withNotedSizes = <File extends SourceFile>(
  files: File[],
  notes: SourceNotes = {},
): File[] =>
  mapSame(files, (file) => {
    const bytes = file.bytes || notes[file.path]?.bytes;
    return bytes === file.bytes ? file : { ...file, bytes };
  });
