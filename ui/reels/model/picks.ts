import type { SourceFile } from '../../../common/media/source.ts';
import type { ReelPickerClip, ReelSnapshot } from '../../../common/projects/reel-project.ts';
import { baseName } from '../../shared/base-name.ts';
import { mapSame, withChanges } from '../../shared/keep-identity.ts';

/** A reel's clips, the parts of them that can be picked, and the order in which they were. */

export const REEL_LENGTHS = [30, 45, 60];
export const REEL_SECONDS_PER_CLIP = 1.6;
export const REEL_TILE_MIN_SECONDS = 60;
export const REEL_TILE_SECONDS = 10;
export const FEWEST_PICKS = 5;

const CLIP_PATTERN = /\.(mp4|mov|mkv)$/i;

export const EMPTY_REEL: ReelSnapshot = {
  clips: [],
  picked: [],
  length: 45,
  songPath: null,
  songStart: 0,
};

export const clipsNeeded = (length: number): number => Math.round(length / REEL_SECONDS_PER_CLIP);

export const formatReelTime = (seconds: number): string => {
  const whole = Math.round(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`;
};

const isLong = ({ duration }: ReelPickerClip): boolean =>
  duration !== null && duration > REEL_TILE_MIN_SECONDS;

const partKey = ({ id }: ReelPickerClip, start: number): string => `${id}@${start}`;

/** The same list when none of the paths is new and a clip. */
export const addClips = (clips: ReelPickerClip[], paths: string[]): ReelPickerClip[] => {
  const known = new Set(clips.map(({ path }) => path));
  const added = [...new Set(paths)].filter((path) => CLIP_PATTERN.test(path) && !known.has(path));
  if (added.length === 0) return clips;
  const last = Math.max(0, ...clips.map(({ id }) => Number(id.replace(/\D/g, '')) || 0));
  const fresh = added.map((path, index) => ({
    id: `rc${last + 1 + index}`,
    path,
    name: baseName(path),
    duration: null,
    expanded: false,
  }));
  return [...clips, ...fresh];
};

/** Its clips as they are looked for. */
export const filesOf = ({ clips }: Pick<ReelSnapshot, 'clips'>): SourceFile[] =>
  clips.map(({ path, bytes, duration }) => ({ path, bytes, duration: duration ?? 0 }));

/** With the sizes that are known of its clips; the same reel where it has them. */
export const withKnownSizes = (reel: ReelSnapshot, files: readonly SourceFile[]): ReelSnapshot => {
  const sizes = new Map(files.map(({ path, bytes }) => [path, bytes]));
  const clips = mapSame(reel.clips, (clip) =>
    withChanges(clip, { bytes: clip.bytes ?? sizes.get(clip.path) }),
  );
  return withChanges(reel, { clips });
};

/** Picked before it was known to be long, a clip stays picked with the part that it showed. */
export const measureClip = (reel: ReelSnapshot, id: string, duration: number): ReelSnapshot => {
  const clips = reel.clips.map((clip) => (clip.id === id ? { ...clip, duration } : clip));
  const clip = clips.find((known) => known.id === id);
  if (!clip) return reel;
  const picked = reel.picked.map((key) => (key === id && isLong(clip) ? partKey(clip, 0) : key));
  return { ...reel, clips, picked };
};

export interface ReelTile {
  clip: ReelPickerClip;
  /** Of a tile that can be picked. */
  key?: string;
  /** Opens or closes a long clip instead. */
  toggles?: 'open' | 'close';
  label: string;
  /** The second of its poster. */
  posterAt: number;
  /** What the pointer moves through; a length that is not known is the whole clip's. */
  start: number;
  seconds: number | null;
}

const partsOf = (clip: ReelPickerClip): ReelTile[] => {
  const duration = clip.duration ?? 0;
  const count = Math.ceil((duration - 1) / REEL_TILE_SECONDS);
  return Array.from({ length: count }, (_, part) => {
    const start = part * REEL_TILE_SECONDS;
    return {
      clip,
      key: partKey(clip, start),
      label: `${clip.name}  ${formatReelTime(start)}`,
      posterAt: start + 1,
      start,
      seconds: Math.min(REEL_TILE_SECONDS, duration - start),
    };
  });
};

export const tilesOf = (clip: ReelPickerClip): ReelTile[] => {
  const whole = { clip, label: clip.name, posterAt: 0, start: 0, seconds: clip.duration };
  if (!isLong(clip)) return [{ ...whole, key: clip.id }];
  if (!clip.expanded) return [{ ...whole, toggles: 'open' }];
  const label = formatReelTime(clip.duration ?? 0);
  return [{ ...whole, toggles: 'close', label }, ...partsOf(clip)];
};

export const countParts = (clip: ReelPickerClip): number => partsOf(clip).length;

export const togglePick = (picked: string[], key: string): string[] =>
  picked.includes(key) ? picked.filter((other) => other !== key) : [...picked, key];

export interface ReelPick {
  path: string;
  name: string;
  /** Null for a whole clip. */
  start: number | null;
}

/** What the keys stand for, in their order; a clip that is gone is left out. */
export const resolvePicks = ({ clips, picked }: ReelSnapshot): ReelPick[] => {
  const known = new Map(clips.map((clip) => [clip.id, clip]));
  return picked.flatMap((key) => {
    const [id = '', start] = key.split('@');
    const clip = known.get(id);
    if (!clip) return [];
    return [
      { path: clip.path, name: clip.name, start: start === undefined ? null : Number(start) },
    ];
  });
};

/** Names of picked clips whose length nobody could tell. */
export const unreadablePicks = ({ clips, picked }: ReelSnapshot): string[] =>
  clips
    .filter(({ id, duration }) => duration === null && picked.includes(id))
    .map(({ name }) => name);

/** What to do where the song ends before the reel would; null: it is long enough. */
export const songAdvice = (reel: ReelSnapshot, songSeconds: number | null): string | null => {
  const { length, songStart } = reel;
  const isShort = (seconds: number) => seconds < length - 0.5;
  if (songSeconds === null || !isShort(songSeconds - songStart)) return null;
  const left = Math.round(songSeconds - songStart);
  if (left <= 0)
    return `The song is over by then: it lasts ${formatReelTime(songSeconds)}. Start it earlier.`;
  const ends = songStart > 0 ? `ends ${left}s after that` : `lasts ${left}s`;
  const remedy = isShort(songSeconds) ? 'Choose a longer one' : 'Start it earlier';
  return `The song ${ends}, and the reel with it. ${remedy} for ${length}s.`;
};
