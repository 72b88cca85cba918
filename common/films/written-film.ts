import type { AskedFile } from '../media/source.ts';

/**
 * A finished film, as a record remembers it. Films are delivered, moved away, made anew and deleted, and
 * then another one is written to their path: the back-end notes which film it wrote where, and a file
 * that is not this one counts as missing.
 */
export interface WrittenFilm {
  path: string;
  /** The ids of its project and of the job that it was made of, as far as its record tells them. */
  madeFor: string[];
  /** The files that it is made of, as its project has them now: of others it would have to be made anew. */
  sources?: AskedFile[];
}

/** What is noted of a film when it is written. */
export interface FilmNote {
  /** The id of the project or the job; empty where no record remembers the film. */
  madeFor: string;
  /** Two films never share it, and a film keeps it wherever it is copied to. */
  mark: string;
  /** How large the files were that it was made of, in their order. */
  sizes?: number[];
}

/** Of films that older versions wrote there is no note: their path must do. */
export const isWrittenFilm = (
  { madeFor }: Pick<WrittenFilm, 'madeFor'>,
  note: FilmNote | undefined,
  mark: string,
): boolean =>
  !note || (note.mark === mark && (madeFor.length === 0 || madeFor.includes(note.madeFor)));
