import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { createWorkProgress } from '../../common/progress/work-progress.ts';
import { withWorkFiles, workPath } from '../files/publish.ts';
import { type SoundPiece, soundTrack, WHOLE_SOUND } from '../tools/sound-track.ts';
import { runOnOriginals } from './run-on-originals.ts';

/** A command of Windows has room for the names of some seventy files. */
const MOST_PIECES = 16;

/** Pieces that follow each other, and the sound that they become. */
interface Group {
  pieces: SoundPiece[];
  joined: SoundPiece;
}

const groupsOf = (track: SoundPiece[], target: string): Group[] => {
  if (track.length <= MOST_PIECES) return [];
  return Array.from({ length: Math.ceil(track.length / MOST_PIECES) }, (_, index) => {
    const pieces = track.slice(index * MOST_PIECES, (index + 1) * MOST_PIECES);
    const [start = 0, end = 0] = [pieces[0]?.start, pieces.at(-1)?.end];
    return { pieces, joined: { file: workPath(`${target}.wav`), start, end, srcIn: 0 } };
  });
};

interface Work {
  /** Sounds that are made lie beside it meanwhile. */
  target: string;
  signal?: AbortSignal;
  onProgress?: (fraction: number) => void;
}

/** Lets tracks of any number of pieces be laid by one run: of many, a few are made before it. */
export const withFewSounds = async <T>(
  tracks: SoundPiece[][],
  { target, signal, onProgress }: Work,
  use: (tracks: SoundPiece[][]) => Promise<T>,
): Promise<T> => {
  const joins = tracks.map((track) => groupsOf(track, target));
  const groups = joins.flat();
  const lengths = groups.map(({ joined: { file, start, end } }) => [file, end - start]);
  const update = createWorkProgress(Object.fromEntries(lengths), ({ fraction }) =>
    onProgress?.(fraction),
  );
  const files = groups.map(({ joined }) => joined.file);
  if (groups.length > 0) await mkdir(dirname(target), { recursive: true });
  return withWorkFiles(files, async () => {
    for (const { pieces, joined } of groups) {
      const { file, start, end } = joined;
      const moved = pieces.map((piece) => ({
        ...piece,
        start: piece.start - start,
        end: piece.end - start,
      }));
      const { inputs, graph } = soundTrack(moved, end - start);
      await runOnOriginals({
        ...{ inputs, signal, seconds: end - start },
        output: ['-filter_complex', graph, '-map', '[a]', ...WHOLE_SOUND, file],
        onProgress: (fraction) => update(file, fraction),
      });
    }
    return use(
      tracks.map((track, index) => {
        const own = joins[index] ?? [];
        return own.length > 0 ? own.map(({ joined }) => joined) : track;
      }),
    );
  });
};
