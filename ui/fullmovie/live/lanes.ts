import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';

/** A piece of a file in the chapter's time; all times in seconds. */
export interface LanePiece {
  file: string;
  start: number;
  end: number;
  /** Into the file. */
  from: number;
  to: number;
  /** Of the whole file. */
  length: number;
}

export interface ChapterLanes {
  files: LanePiece[];
  /** The sound of the cameras. */
  camera: LanePiece[];
  recorder: LanePiece[];
}

/** The chapter's files as they lie in the film, with all that is heard under them. */
export const chapterLanes = ({ video, preparedFiles }: LiveChapterResult): ChapterLanes => {
  const known = new Map(preparedFiles.map((file) => [file.path, file]));
  const files = video.map(({ file, tlStart: start, tlEnd: end, srcIn: from }): LanePiece => {
    const to = from + end - start;
    return { file, start, end, from, to, length: known.get(file)?.duration ?? to };
  });
  const recorder = files.flatMap(({ file, start, end }) => {
    let covered = start;
    const matches = known.get(file)?.recorderMatches ?? [];
    return matches
      .toSorted((one, other) => other.offset - one.offset)
      .flatMap(({ recorder: { path, duration }, offset }): LanePiece[] => {
        const from = Math.max(covered, start - offset);
        const to = Math.min(end, start + duration - offset);
        if (to <= from) return [];
        covered = to;
        const intoFile = from - start + offset;
        return [
          {
            ...{ file: path, start: from, end: to, length: duration },
            ...{ from: intoFile, to: intoFile + to - from },
          },
        ];
      });
  });
  return { files, camera: files.filter(({ file }) => known.get(file)?.hasAudio), recorder };
};

/** Marks of a ruler in seconds, at round times. */
export const rulerMarks = (duration: number): number[] => {
  const step = STEPS.find((seconds) => duration / seconds <= MOST_MARKS) ?? 3600;
  return Array.from({ length: Math.ceil(duration / step) }, (_, index) => index * step);
};

const STEPS = [1, 2, 5, 10, 15, 30, 60, 120, 180, 300, 600, 900, 1800];
const MOST_MARKS = 9;
