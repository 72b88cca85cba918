import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { baseName } from '../../ui/shared/base-name.ts';
import type { ClipSource } from './clip-edits.ts';

/** What the board calls a clip: a file of the project's footage, which may fill a moment of the film. */
export interface StudioShot extends ClipSource {
  id: string;
}

export const projectShots = (project: MediaPoolProject | null): StudioShot[] =>
  (project?.mpClips ?? []).map(({ id, name, path, duration, bytes }) => ({
    id: id ? `${id}` : path,
    path,
    name: name || baseName(path),
    duration: duration || 0,
    ...(bytes && { bytes }),
  }));

/** Paths by a name, without the names that several paths share: cards number their files alike. */
const uniquePaths = (named: { name: string; path: string }[]): Map<string, string> => {
  const paths = new Map<string, string | null>();
  for (const { name, path } of named)
    paths.set(name, paths.has(name) && paths.get(name) !== path ? null : path);
  return new Map([...paths].filter((entry): entry is [string, string] => entry[1] !== null));
};

/** A clip list names files as the service had them: this leads them back to the project's footage. */
export const relinkRows = (
  rows: SelectedClipRow[],
  project: MediaPoolProject | null,
  /** What the film was made of, by the same names. */
  made: Record<string, string> = {},
): SelectedClipRow[] => {
  const own = new Map(Object.entries(made));
  const clips = project?.mpClips ?? [];
  const sent = uniquePaths(
    clips.flatMap(({ cloudName, path }) => (cloudName ? { name: cloudName, path } : [])),
  );
  const local = uniquePaths(clips.map(({ path }) => ({ name: baseName(path), path })));
  return rows.map((row) => {
    const name = baseName(String(row.file ?? ''));
    const path =
      own.get(name) ?? sent.get(name) ?? local.get(name) ?? local.get(name.replace(/^[\d_]+/, ''));
    return path ? { ...row, file: path } : row;
  });
};

export const SHOT_FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'used', label: 'In film' },
  { value: 'unused', label: 'Unused' },
] as const;
export type ShotFilter = (typeof SHOT_FILTERS)[number]['value'];

export const shownShots = (
  shots: StudioShot[],
  { filter, search, used }: { filter: ShotFilter; search: string; used: ReadonlySet<string> },
): StudioShot[] => {
  const wanted = search.trim().toLowerCase();
  return shots.filter(
    ({ name, path }) =>
      (filter === 'all' || used.has(path) === (filter === 'used')) &&
      name.toLowerCase().includes(wanted),
  );
};

/** How many pictures of 16:9 a poster holds side by side. */
export const framesInPoster = (width: number, height: number): number =>
  Math.max(1, Math.round(width / Math.max(1, height) / (16 / 9)));
