import {
  notedFiles,
  type SourceFile,
  type SourceNotes,
  withNotes,
} from '../../common/media/source.ts';
import type { StoredClip, StudioSong } from '../../common/projects/studio-edit.ts';

/** A finished film as the Studio edits it: clips laid end to end over the project's songs. */

/** A piece of the film, as the stored edit and editors' timelines call it; on the board it is a shot. */
export interface StudioClip extends StoredClip {
  /** Infinite where nobody knows: stored as JSON, that is null. */
  srcDur: number;
}

export interface StudioEdit {
  clips: StudioClip[];
  audio: StudioSong[];
  /** Of the music; no control changes it. */
  volume: number;
  /** What its files were known by when it was kept. */
  sources?: SourceNotes;
}

/** A clip where it lies in the film. */
export interface ClipSpan {
  clip: StudioClip;
  start: number;
  end: number;
}

/** All that a film is made of, each once. */
export const filesOf = ({ clips, audio }: Pick<StudioEdit, 'clips' | 'audio'>): string[] => [
  ...new Set([...clips, ...audio].map(({ file }) => file)),
];

/** The same, with what is noted of them in the edit or with the shots of its project. */
export const sourcesOf = (edit: StudioEdit, shots: SourceFile[]): SourceFile[] => {
  const songs = edit.audio.map(({ file }): SourceFile => ({ path: file, isSong: true }));
  return withNotes(filesOf(edit), shots, notedFiles(edit.sources), songs);
};

export const clipSpans = ({ clips }: StudioEdit): ClipSpan[] => {
  let end = 0;
  return clips.map((clip) => {
    const start = end;
    end += clip.dur;
    return { clip, start, end };
  });
};

export const editDuration = ({ clips }: StudioEdit): number =>
  clips.reduce((seconds, { dur }) => seconds + dur, 0);

/** 0 for a clip that is not in the film. */
export const clipStartTime = (edit: StudioEdit, id: string): number =>
  clipSpans(edit).find(({ clip }) => clip.id === id)?.start ?? 0;

export interface FilmPlace {
  index: number;
  clip: StudioClip;
  /** Seconds of the film since the clip began. */
  offset: number;
}

/** Seconds: a time that was reached step by step lies a little before the cut it means. */
const ROUNDING = 1e-6;

/** The clip at a time of the film, beyond its ends the nearest one; null in an empty film. */
export const locateFilmTime = ({ clips }: StudioEdit, time: number): FilmPlace | null => {
  let start = 0;
  for (const [index, clip] of clips.entries()) {
    const isLast = index === clips.length - 1;
    if (time < start + clip.dur - ROUNDING || isLast)
      return { index, clip, offset: Math.min(clip.dur, Math.max(0, time - start)) };
    start += clip.dur;
  }
  return null;
};

/** The source's second that a clip shows so many seconds of the film after it began. */
export const sourceTime = ({ in: begin, speed }: StudioClip, offset: number): number =>
  begin + offset * speed;

/** Ids for what is new in an edit, beyond all that it has. */
export const newIds = ({ clips, audio }: Pick<StudioEdit, 'clips' | 'audio'>): (() => string) => {
  const numbers = [...clips, ...audio].map(({ id }) => Number(/^sc_(\d+)$/.exec(id)?.[1] ?? 0));
  let last = numbers.reduce((most, number) => Math.max(most, number), 0);
  return () => `sc_${++last}`;
};
