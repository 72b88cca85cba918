import type { MediaPoolClip } from '../../../common/projects/media-pool-project.ts';

/** The clips of a media pool, in the order that the film gets them in. */

const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

export const nextClipId = (clips: Partial<MediaPoolClip>[]): number =>
  1 + clips.reduce((highest, { id = 0 }) => Math.max(highest, id), 0);

/** Those whose files are not in the pool come after the others, ordered by their names. */
export const addPoolClips = (
  clips: MediaPoolClip[],
  files: Pick<MediaPoolClip, 'name' | 'path'>[],
  durations: Record<string, number> = {},
): MediaPoolClip[] => {
  const known = new Set(clips.map(({ path }) => path));
  const fresh = [...new Map(files.map((file) => [file.path, file])).values()].filter(
    ({ path }) => !known.has(path),
  );
  if (fresh.length === 0) return clips;
  const first = nextClipId(clips);
  const added = fresh.map(({ name, path }, index) => {
    return { id: first + index, name, path, duration: durations[path] || 0, tag: null };
  });
  return [...clips, ...added.sort((one, other) => byName.compare(one.name, other.name))];
};

/**
 * Moves a clip, or the selected ones together when it is among them, to where the clip at `to` stands.
 * A place beyond the last one is the end; so is one that moves itself.
 */
export const moveClips = (
  clips: MediaPoolClip[],
  { id, to, selected }: { id: number; to: number; selected: ReadonlySet<number> },
): MediaPoolClip[] => {
  const from = clips.findIndex((clip) => clip.id === id);
  const moving = clips[from];
  if (!moving) return clips;
  if (selected.size < 2 || !selected.has(id)) {
    const place = from < to ? to - 1 : to;
    return place === from ? clips : clips.toSpliced(from, 1).toSpliced(place, 0, moving);
  }
  const target = clips[to];
  const rest = clips.filter((clip) => !selected.has(clip.id));
  const place = target ? rest.indexOf(target) : -1;
  const block = clips.filter((clip) => selected.has(clip.id));
  return rest.toSpliced(place < 0 ? rest.length : place, 0, ...block);
};
