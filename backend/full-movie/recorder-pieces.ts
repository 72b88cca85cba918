import type { LiveAlignment } from '../../common/films/live-chapter.ts';
import type { Stretch } from '../../common/sound/heard-first.ts';

/** A recorder's file that lies under a clip. */
export interface RecorderUnderClip extends LiveAlignment {
  file: string;
  /** Seconds of the recorder. */
  duration: number;
  silences?: Stretch[];
}

/** A stretch of the clip on which that recorder is heard. */
export interface RecorderPiece {
  file: string;
  start: number;
  end: number;
  srcIn: number;
  speed: number;
}

const heardParts = ({ duration, silences = [] }: RecorderUnderClip): Stretch[] =>
  [{ end: 0 }, ...silences].map(({ end }, index) => ({
    start: end,
    end: silences[index]?.start ?? duration,
  }));

/** Whichever recorder covers a stretch first is heard on it; none is heard beside another. */
export const recorderPieces = (
  recorders: RecorderUnderClip[],
  clipSeconds: number,
): RecorderPiece[] => {
  const covers = recorders
    .flatMap((recorder) => {
      const { file, offset, drift } = recorder;
      const speed = 1 + drift;
      return heardParts(recorder).map((part) => {
        const start = Math.max(0, (part.start - offset) / speed);
        const end = Math.min(clipSeconds, (part.end - offset) / speed);
        return { file, offset, speed, start, end };
      });
    })
    .filter(({ start, end }) => end > start)
    .sort((a, b) => a.start - b.start);
  let covered = 0;
  return covers.flatMap(({ file, offset, speed, ...cover }) => {
    const start = Math.max(covered, cover.start);
    if (!(cover.end > start)) return [];
    covered = cover.end;
    const srcIn = Math.max(0, offset + start * speed);
    return [{ file, start, end: cover.end, srcIn, speed }];
  });
};
