import type { SourceFile, SourceNotes } from '../../common/media/source.ts';
import { mapSame } from '../shared/keep-identity.ts';

/** Files that are called by their paths get the sizes noted of them: by these others of a name are told apart. */
export const withNotedSizes = <File extends SourceFile>(
  files: File[],
  notes: SourceNotes = {},
): File[] =>
  mapSame(files, (file) => {
    const bytes = file.bytes || notes[file.path]?.bytes;
    return bytes === file.bytes ? file : { ...file, bytes };
  });
