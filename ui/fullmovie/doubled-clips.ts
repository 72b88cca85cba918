import type { FootageFile } from '../../common/films/footage.ts';
import { askFor, isSource } from '../../common/media/source.ts';
import { desktopBridge } from '../bridge.ts';
import { baseName } from '../shared/base-name.ts';
import { memoLast } from '../shared/memo-last.ts';
import { movedFolder } from '../shared/moved-folder.ts';

/**
 * Older versions took a folder that had moved for new footage: its clips stand twice in the chapters,
 * where they lay and where they lie. The next card has clips of the same names too: only several that
 * are each as long as the missing one of their name are certain to be the same.
 */

const FEWEST = 3;

type Double = [gone: FootageFile, file: FootageFile];

/** Null: what is known of them does not tell. */
const isSame = ([gone, file]: Double): boolean | null => isSource(gone, file);

const isMove = (doubles: Double[]): boolean =>
  doubles.every((double) => isSame(double) !== false) && doubles.filter(isSame).length >= FEWEST;

const namesakesIn = (files: FootageFile[]): Double[] => {
  const byName = new Map<string, FootageFile[]>();
  for (const file of files) {
    const name = baseName(file.path);
    byName.set(name, [...(byName.get(name) ?? []), file]);
  }
  return [...byName.values()].flatMap((alike) =>
    alike.flatMap((file) =>
      alike.filter((other) => other !== file).map((other): Double => [file, other]),
    ),
  );
};

/** Where the clips lie that stand twice, by where they lay. All chapters of a movie ask when it opens. */
export const findDoubles = memoLast(async (files: FootageFile[]): Promise<Map<string, string>> => {
  const pairs = namesakesIn(files);
  if (pairs.length === 0) return new Map();
  const alike = [...new Set(pairs.map(([file]) => file))];
  const found = await desktopBridge()
    ?.checkFilesExist(...askFor(alike))
    .catch(() => null);
  const there = new Map(alike.map(({ path }, index) => [path, found?.[index]]));

  /** By the folder that has moved, and where it is now. */
  const moves = new Map<string, Double[]>();
  for (const [gone, file] of pairs) {
    if (there.get(gone.path) !== false || !there.get(file.path)) continue;
    const move = movedFolder(gone.path, file.path).join('\n');
    moves.set(move, [...(moves.get(move) ?? []), [gone, file]]);
  }
  const doubles = [...moves.values()].filter(isMove).flat();
  return new Map(doubles.map(([gone, file]) => [gone.path, file.path]));
});

const decidedAt = ({ taggedAt = 0 }: FootageFile): number => taggedAt;

/** Each clip once and where it lies, with what the user decided on it last. */
export const joinDoubles = (
  files: FootageFile[],
  doubles: ReadonlyMap<string, string>,
): FootageFile[] => {
  const byPath = new Map(files.map((file) => [file.path, file]));
  const joined = new Set(files.map(({ path }) => doubles.get(path)));
  return files
    .filter(({ path }) => !joined.has(path))
    .map((file) => {
      const path = doubles.get(file.path);
      if (!path) return file;
      const double = byPath.get(path) ?? file;
      const { tag, tagTouched, taggedAt, moments } =
        decidedAt(double) > decidedAt(file) ? double : file;
      return { ...file, path, tag, tagTouched, taggedAt, moments };
    });
};
